/*
 * Drives the overwrite page in a real browser and checks both what it shows and what ends up
 * stored. Before each test a stored profile is opened, and its host is stopped afterwards; the
 * helpers read that shared variable, so they work only inside a test. Elements are found by role
 * and accessible name, which makes those names part of what is tested. Stored results are mostly
 * polled, because a click returns before its write has finished.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { scriptsActionProvider } from '../../actions/profiles/scripts-action.ts';
import { fromRuleText, ruleLine } from '../../models/rule-line.ts';
import { profileProvider } from '../../providers/current-profile.ts';
import {
  GlobalRules,
  ProfileAddedRules,
  profileAddedRulesProvider,
  profileDisabledRuleIdsProvider,
} from '../../providers/database/rules.ts';
import { showPage } from '../../../testing/show-page.tsx';
import { OverwriteView } from './OverwriteView.tsx';
import { openStoredProfile } from '../../../testing/profile-host.ts';

/**
 * Replaced before each test, so `show` and the tests must read it when they run, not when the
 * module loads.
 */
let opened: Awaited<ReturnType<typeof openStoredProfile>>;
beforeEach(async () => {
  opened = await openStoredProfile();
});
afterEach(() => opened.host.stop());

/**
 * `exact` keeps 'Add' from matching longer names that contain it. It has no effect on a regular
 * expression, which is how rows are found by part of their text.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
const show = () => showPage(<OverwriteView profileId={opened.profileId} />, opened);

test('added rules go on top, and global rules are disabled for this profile only', async () => {
  const { store, profileId } = opened;
  const disabledIds = async () => profileDisabledRuleIdsProvider(profileId).query();
  const ads = fromRuleText('DOMAIN,ads.example,REJECT');
  // Stored before the page is shown, so the global rule is already there when its switch is used.
  await store.set(GlobalRules.putRule, ads);
  await show();
  for (const content of ['a.example', 'b.example']) {
    await button('Add').click();
    await page.getByRole('textbox', { name: 'Content' }).fill(content);
    await button('Confirm').click();
    // Waits until the rule is listed before adding the next, so the order checked below is
    // certain.
    await expect.element(button(new RegExp(content))).toBeVisible();
  }
  const added = await profileAddedRulesProvider(profileId).query();
  // The rule added last comes first.
  expect(added?.map(({ content }) => content)).toEqual(['b.example', 'a.example']);

  await button('Control global added rules').click();
  await page.getByRole('switch').click();
  await expect.element(page.getByRole('switch')).not.toBeChecked();
  // Switching the global rule off stores its id for this profile; pressing the rule's row
  // afterwards removes the id again.
  await expect.poll(disabledIds).toEqual([ads.id]);
  await button(/ads\.example/).click();
  await expect.poll(disabledIds).toEqual([]);
});

test('an added rule is edited in place, and keeps a target that the dialog does not offer', async () => {
  const { store, profileId } = opened;
  // Each new rule goes on top, so the CN rule, stored first, ends up second.
  for (const line of ['DOMAIN,CN,Proxy', 'DOMAIN,a.example,match'])
    await store.set(ProfileAddedRules.putRule, profileId, fromRuleText(line));
  await show();
  // "Proxy" is reported as an invalid policy, whereas "match" is accepted although it is written
  // in lower case.
  await expect.element(button('Proxy is an invalid policy')).toBeVisible();
  await expect.element(button(/^match is/)).not.toBeInTheDocument();
  await button(/^DOMAIN CN/).click({ position: { x: 20, y: 20 } });
  await button('DOMAIN').click();
  await page.getByRole('radio', { name: 'GEOIP', exact: true }).click();
  await button('No resolve IP').click();
  await button('Confirm').click();
  // Type and option have changed, but the rule is still second and still targets Proxy: editing
  // neither moves it nor replaces a target it was not asked to change.
  await expect
    .poll(async () => (await profileAddedRulesProvider(profileId).query())?.map(ruleLine))
    .toEqual(['DOMAIN,a.example,match', 'GEOIP,CN,Proxy,no-resolve']);
});

test('a script is selected, deselected by a second tap, and kept when the override type changes', async () => {
  const { store, profileId } = opened;
  // Looks the profile up on each call, so every assertion sees the current state.
  const profile = () => store.get(profileProvider(profileId))!;
  await store.get(scriptsActionProvider).save(null, 'Mine', 'x');
  await show();
  await button('Script').click();
  const script = page.getByRole('radio', { name: 'Mine' });
  await script.click();
  await expect.element(script).toBeChecked();
  await button('Custom').click();
  // Changing the type to custom must leave the script id in place, so that returning to Script
  // finds the selection again.
  expect(profile()).toMatchObject({ overwriteType: 'custom', scriptId: expect.any(BigInt) });
  await button('Script').click();
  await script.click();
  await expect.element(script).not.toBeChecked();
  expect(profile().scriptId).toBeNull();
  // The click left the focus on the radio button, so Space acts on it. A native radio button
  // cannot be cleared this way, hence the check that a second press deselects.
  await userEvent.keyboard(' ');
  await expect.element(script).toBeChecked();
  await userEvent.keyboard(' ');
  await expect.element(script).not.toBeChecked();
});

test('quick fill copies groups and rules from the configuration after confirmation', async () => {
  await show();
  await button('Custom').click();
  await button('Quick fill').click();
  await button('Cancel').click();
  // After Cancel the count is still 0, which shows that nothing was copied before the
  // confirmation.
  await expect.element(button('Rule 0')).toBeVisible();
  await button('Quick fill').click();
  await button('Confirm').click();
  // The opened profile's configuration supplies 2 groups and 3 rules. With both counts above 0 the
  // banner has nothing left to offer and disappears.
  await expect.element(button('Proxy group 2')).toBeVisible();
  await expect.element(button('Rule 3')).toBeVisible();
  await expect.element(button('Quick fill')).not.toBeInTheDocument();
});
