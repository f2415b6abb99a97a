/*
 * Drives the custom rules page in a browser on a stored profile, and judges the result mainly by
 * reading the rules back from the store as text lines. A test seeds its rules with `show`, acts
 * through roles and visible labels, and then compares `stored` with the expected lines, whose
 * order matters. The profile is opened anew before each test and its host is stopped afterwards.
 * Where a write may still be running after a click, the store is polled instead of read once.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent, type Locator } from 'vitest/browser';
import { fromRuleText, ruleLine } from '../../../models/rule-line.ts';
import { ProfileCustomRules, profileCustomRulesProvider } from '../../../providers/database/rules.ts';
import { showPage } from '../../../../testing/show-page.tsx';
import { openStoredProfile } from '../../../../testing/profile-host.ts';
import { CustomRulesView } from './CustomRulesView.tsx';

/**
 * Reassigned before each test, so the helpers below must read it when they are called and not when
 * the module loads.
 */
let opened: Awaited<ReturnType<typeof openStoredProfile>>;
beforeEach(async () => {
  opened = await openStoredProfile();
});
afterEach(() => opened.host.stop());

/**
 * `exact` concerns only names given as strings. Rows are found with a pattern for the start of the
 * name, because their names go on with content and target.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
/**
 * A locator searches the page anew on each use, so one constant can serve all tests.
 */
const sheet = page.getByRole('dialog');
const storedRules = async () => (await profileCustomRulesProvider(opened.profileId).query()) ?? [];
const stored = async () => (await storedRules()).map(ruleLine);

async function show(...lines: string[]) {
  // A stored rule goes to the top of the list, so the lines are put last to first, one after
  // another. For lines A and B, B is put first and A lands above it, which gives the order A, B.
  for (const line of lines.toReversed())
    await opened.store.set(ProfileCustomRules.putRule, opened.profileId, fromRuleText(line));
  return showPage(<CustomRulesView profileId={opened.profileId} />, opened);
}

test('a rule is validated, stored once on a double tap, and edited in place', async () => {
  await show('GEOIP,CN,DIRECT');
  await button('Add').click();
  // The content is still empty, so saving must only show the message that the next steps read and
  // confirm.
  await button('Save').click();
  await expect.element(page.getByText('Content cannot be empty')).toBeVisible();
  await button('Confirm').click();
  await page.getByRole('textbox', { name: 'Content' }).fill('a.example');
  await button(/^Split strategy/).click();
  await button(/^South/).click();
  // The second click arrives while the first save may still be running; the exact list below would
  // reveal a duplicate.
  await button('Save').dblClick();
  await expect.element(sheet).not.toBeInTheDocument();
  // Read once without polling: the sheet is expected to close only after the rule has been
  // written.
  expect(await stored()).toEqual(['DOMAIN,a.example,South', 'GEOIP,CN,DIRECT']);

  await button(/^GEOIP/).click();
  await page.getByRole('switch', { name: 'No resolve hostname' }).click();
  await button('Save').click();
  // The edited rule must stay second; if it were put like a new one, it would move to the top.
  await expect.poll(stored).toEqual(['DOMAIN,a.example,South', 'GEOIP,CN,DIRECT,no-resolve']);
});

test('back does not ask about changes while they are being saved', async () => {
  const { navigator } = await show('DOMAIN,a.example,DIRECT');
  await button(/^DOMAIN/).click();
  await page.getByRole('textbox', { name: 'Content' }).fill('b.example');
  // A direct DOM click returns at once, so `back` runs before the save can finish. Awaiting the
  // locator's click could let the save complete and miss the case.
  (button('Save').element() as HTMLElement).click();
  navigator.back();
  await expect.poll(stored).toEqual(['DOMAIN,b.example,DIRECT']);
  await expect.element(page.getByText(/do you want to save/)).not.toBeInTheDocument();
  await expect.element(sheet).not.toBeInTheDocument();
});

test("a MATCH rule's content follows its target", async () => {
  await show('MATCH,Proxy');
  await button(/^MATCH/).click();
  await button(/^Split strategy/).click();
  await button('DIRECT').click();
  await button('Save').click();
  await expect.poll(stored).toEqual(['MATCH,DIRECT']);
  // The line shows just one name after MATCH, so the content field has to be checked separately to
  // prove that it changed with the target.
  expect(await storedRules()).toMatchObject([{ content: 'DIRECT' }]);
});

test('a rule of an unknown type keeps it when its target changes', async () => {
  // Both the unknown type and the modifier must survive an edit that touches only the target.
  await show('DOMAIN-NEW,a.example,DIRECT,no-resolve');
  await button(/^DOMAIN-NEW/).click();
  await button(/^Split strategy/).click();
  await button(/^South/).click();
  await button('Save').click();
  await expect.poll(stored).toEqual(['DOMAIN-NEW,a.example,South,no-resolve']);
});

// Each entry holds the type to pick, the label of the row that appears for it, the name to choose
// there and the line expected in the store. Both start from the same NOT rule: RULE_SET keeps its
// target DIRECT, while SUB_RULE keeps its content (NETWORK,tcp) and shows the sub-rule in place of
// the target.
test.each([
  ['RULE_SET', 'Rule set', 'ads', 'RULE-SET,ads,DIRECT'],
  ['SUB_RULE', 'Sub rule', 'inner', 'SUB-RULE,(NETWORK,tcp),inner'],
])('a %s rule takes its name from the configuration', async (type, row, name, line) => {
  await show('NOT,(NETWORK,tcp),DIRECT');
  await button(/^NOT/).click();
  await button(/^Proxy type/).click();
  await expect.element(button(/^DOMAIN Match/)).toBeVisible();
  // Passing false aligns the bottom of the list with the bottom of the visible area, which brings
  // the later types into view before one of them is clicked.
  button(/^DOMAIN Match/)
    .element()
    .closest('ul')!
    .scrollIntoView(false);
  await button(new RegExp(`^${type}`)).click();
  await button(new RegExp(`^${row}`)).click();
  await button(name).click();
  await button('Save').click();
  await expect.poll(stored).toEqual([line]);
});

test('a rule is deleted from its sheet, and back leaves the page even while rules are selected', async () => {
  const { navigator, closed } = await show('DOMAIN,a.example,DIRECT', 'GEOIP,CN,DIRECT');
  await button(/^DOMAIN/).click();
  await button('Delete').click();
  await button('Confirm').click();
  await expect.element(sheet).not.toBeInTheDocument();
  await expect.poll(stored).toEqual(['GEOIP,CN,DIRECT']);
  // Only one rule is left, so the role alone identifies its checkbox.
  await page.getByRole('checkbox').click();
  navigator.back();
  // Resolves when the page is left. If `back` merely cleared the selection, the test would time
  // out here.
  await closed;
});

test('leaving asks only after a change, and a tap outside the sheet closes its nested pages too', async () => {
  const { navigator } = await show('DOMAIN,a.example,DIRECT');
  const content = page.getByRole('textbox', { name: 'Content' });
  const edit = async (text: string) => {
    await button(/^DOMAIN/).click();
    await content.fill(text);
  };
  await edit('b.example');
  // Restoring the original text makes the draft equal to the stored rule again, so `back` must
  // close the sheet without a question.
  await content.fill('a.example');
  navigator.back();
  await expect.element(sheet).not.toBeInTheDocument();

  await edit('b.example');
  navigator.back();
  // Cancel answers the question about saving: the change is dropped and the sheet closes. The
  // Close button, tried next, must drop it without asking.
  await button('Cancel').click();
  await expect.element(sheet).not.toBeInTheDocument();
  await edit('b.example');
  await button('Close').click();
  await expect.element(sheet).not.toBeInTheDocument();
  expect(await stored()).toEqual(['DOMAIN,a.example,DIRECT']);

  await edit('c.example');
  await button(/^Proxy type/).click();
  // A point near the top left corner of the page, which the sheet does not cover.
  const tapOutside = () => page.elementLocator(document.body).click({ position: { x: 20, y: 20 } });
  await tapOutside();
  await expect.element(page.getByText(/exit the current window/)).toBeVisible();
  // Declining must keep the nested page open, with the edit intact for the second attempt.
  await button('Cancel').click();
  await expect.element(page.getByRole('heading', { name: 'Proxy type' })).toBeVisible();
  await tapOutside();
  // Two questions follow each other: this one agrees to leave the nested page, the next one to
  // save the change.
  await button('Confirm').click();
  await expect.element(page.getByText(/do you want to save/)).toBeVisible();
  await button('Confirm').click();
  await expect.poll(stored).toEqual(['DOMAIN,c.example,DIRECT']);
  await expect.element(sheet).not.toBeInTheDocument();
});

test('unknown targets and sub-rules are flagged but kept', async () => {
  const lines = ['DOMAIN,a.example,Gone', 'SUB-RULE,(NETWORK,tcp),gone', 'DOMAIN,b.example,North'];
  await show(...lines);
  await expect.element(button('Gone is an invalid policy')).toBeVisible();
  await expect.element(button('gone is an invalid SUB_RULE')).toBeVisible();
  // The problem button's label starts with the target, so this pattern would find one for North, a
  // target the profile knows.
  await expect.element(button(/^North is/)).not.toBeInTheDocument();
  expect(await stored()).toEqual(lines);
});

/**
 * Waits until the control is visible, because focusing the element directly does not wait. The
 * keys then go to whatever has the focus.
 */
async function press(control: Locator, keys: string) {
  await expect.element(control).toBeVisible();
  control.element().focus();
  await userEvent.keyboard(keys);
}

test('rules are found, selected and moved with the keyboard alone', async () => {
  await show('DOMAIN,a.example,DIRECT', 'DOMAIN,b.example,DIRECT', 'DOMAIN,c.example,REJECT');
  // Alt is held during both arrow presses, so the first rule moves down two places, to the end.
  await press(button(/a\.example/), '{Alt>}{ArrowDown}{ArrowDown}{/Alt}');
  await expect
    .poll(stored)
    .toEqual(['DOMAIN,b.example,DIRECT', 'DOMAIN,c.example,REJECT', 'DOMAIN,a.example,DIRECT']);

  // Enter opens the search, and the text is typed without another focus call, so the search field
  // must take the focus itself. "direct" hides the REJECT rule.
  await press(button('Search'), '{Enter}direct');
  await expect.element(button(/c\.example/)).not.toBeInTheDocument();
  // The first checkbox now belongs to b.example, since a.example was moved to the end. Its
  // selection must outlast leaving the search, because Delete is pressed after that.
  await press(page.getByRole('checkbox').first(), ' ');
  await press(button('Back'), '{Enter}');
  await press(button('Delete'), '{Enter}');
  await press(button('Confirm'), '{Enter}');
  await expect.poll(stored).toEqual(['DOMAIN,c.example,REJECT', 'DOMAIN,a.example,DIRECT']);
});
