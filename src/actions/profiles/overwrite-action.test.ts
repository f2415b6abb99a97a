/*
 * These tests save rules and proxy groups through the overwrite action and read them back from the
 * database, answering the dialogs in the user's place. One host, store and profile serve them all,
 * and the order matters: the rules copied by the quick fill are still there when a single rule is
 * saved, and the group "Mine" from the name test is a known target in the last one.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { bridge } from '../../../bridge/client.ts';
import { storeWithCore } from '../../../testing/app-core.ts';
import { connectHost, type TestHost } from '../../../testing/start-host.ts';
import { appPath } from '../../common/app-path.ts';
import type { Store } from '../../common/atoms.ts';
import { proxyGroupsDao } from '../../database/proxy-groups-dao.ts';
import { rulesDao } from '../../database/rules-dao.ts';
import { ProxyGroup } from '../../models/proxy-group.ts';
import { newProfile } from '../../models/profile.ts';
import { ruleLine } from '../../models/rule-line.ts';
import { Rule } from '../../models/rule.ts';
import { waitingMessages } from '../../navigation/messages.ts';
import { Profiles } from '../../providers/database/profiles.ts';
import {
  braskConfigProvider,
  customOverwriteDateProvider,
  customOverwriteGroupIsValidProvider,
  customOverwriteTargetIsValidProvider,
} from '../../providers/overwrite.ts';
import { overwriteActionProvider } from './overwrite-action.ts';

/**
 * The AND rule has commas inside its parentheses, so splitting it at each comma would not give
 * back the same line.
 */
const source = `proxies: [{ name: a, type: direct }, { name: Auto, type: direct }]
proxy-groups: [{ name: Proxy, type: select, proxies: [a] }]
rules: ["AND,((DOMAIN,a.org),(NETWORK,UDP)),DIRECT", "MATCH,Proxy"]`;

let host: TestHost;
let store: Store;
const profile = newProfile();
beforeAll(async () => {
  host = await connectHost();
  store = await storeWithCore();
  await store.set(Profiles.putProfile, profile);
  await bridge.call('file.write', appPath.profile(profile.id), source);
});
afterAll(() => host.stop());

const overwrite = () => store.get(overwriteActionProvider);
const { questions } = waitingMessages;
/** Closes the open dialog and returns its message. */
function answer(choice: boolean) {
  // The newest question is last. Each test closes what it opened, so an old dialog is not answered
  // by mistake.
  const question = questions.items.get().at(-1)!;
  questions.resolve(question, choice);
  return question.kind === 'message' && (question.message as string);
}
/**
 * The id -1 marks an item as new, so saving gives it a fresh id and two groups made here can clash
 * only by name.
 */
const group = (name: string, proxies: string[]) => ProxyGroup({ id: -1n, name, type: 'Selector', proxies });

test('quick fill copies the configuration’s groups and rules after confirmation', async () => {
  // Not awaited yet, because the call cannot finish until its dialog is answered.
  const declined = overwrite().quickFill(profile.id);
  answer(false);
  await declined;
  expect(await proxyGroupsDao.groups(profile.id)).toEqual([]);
  const confirmed = overwrite().quickFill(profile.id);
  answer(true);
  await confirmed;
  expect(await proxyGroupsDao.groups(profile.id)).toMatchObject([{ name: 'Proxy', proxies: ['a'] }]);
  expect((await rulesDao.customRules(profile.id)).map(ruleLine)).toEqual([
    'AND,((DOMAIN,a.org),(NETWORK,UDP)),DIRECT',
    'MATCH,Proxy',
  ]);
});

const rule = (fields: Partial<Rule>) => Rule({ id: -1n, ruleAction: 'DOMAIN', ...fields });
// Parts are checked in a fixed order, and the first missing one is reported. MATCH takes its
// target as content, so "old" does not count and the missing target is reported. FINAL has no
// content either, yet the complaint is about its target, as content is required only for known
// actions.
test.each([
  [rule({}), 'Content cannot be empty'],
  [rule({ content: 'a.org' }), 'Split strategy cannot be empty'],
  [rule({ ruleAction: 'RULE_SET', ruleTarget: 'DIRECT' }), 'Proxy providers cannot be empty'],
  [rule({ ruleAction: 'SUB_RULE', content: '(NETWORK,UDP)' }), 'Sub rule cannot be empty'],
  [rule({ ruleAction: 'MATCH', content: 'old' }), 'Split strategy cannot be empty'],
  [rule({ ruleAction: 'FINAL' }), 'Split strategy cannot be empty'],
  [rule({ ruleAction: 'MATCH', content: 'old', ruleTarget: 'REJECT' }), null],
])('a rule is stored only when it is complete: %o', async (edited, problem) => {
  expect(await overwrite().saveCustomRule(profile.id, edited)).toBe(problem === null);
  // The dialog is still open after the save has returned false, since the action does not wait for
  // it. A stored MATCH has "REJECT" in place of "old", and comes before the rules from the quick
  // fill.
  if (problem) expect(answer(true)).toBe(problem);
  else expect((await rulesDao.customRules(profile.id))[0]).toMatchObject({ content: 'REJECT' });
});

test('a group needs a name that is unique in its profile and fits into a rule', async () => {
  await overwrite().saveProxyGroup(profile.id, group('Mine', []));
  for (const [name, problem] of [
    [' ', 'Proxy group name cannot be empty'],
    ['Mine ', 'Proxy group name is duplicate'],
    ['Mine, too', 'Proxy group name cannot contain a comma'],
  ] as const) {
    // Names are trimmed first: " " becomes empty, and "Mine " becomes "Mine", which is taken.
    expect(await overwrite().saveProxyGroup(profile.id, group(name, []))).toBe(false);
    expect(answer(true)).toBe(problem);
  }
});

test('targets and members are validated against the configuration and the stored groups', async () => {
  const known = customOverwriteDateProvider(profile.id);
  const isTarget = (name: string | null) =>
    store.get(customOverwriteTargetIsValidProvider([profile.id, name]));
  // Before the known names are loaded, "a" is refused although the configuration has it, while
  // DIRECT already passes.
  expect([isTarget('DIRECT'), isTarget('a'), isTarget(null)]).toEqual([true, false, false]);
  const stop = store.sub(known, () => {});
  // Loading is asynchronous, so the check repeats until "a" from the configuration and "Mine" from
  // the database are both accepted.
  await vi.waitFor(() =>
    expect([isTarget('a'), isTarget('Mine'), isTarget('b')]).toEqual([true, true, false]),
  );
  const isGroup = (...proxies: string[]) =>
    store.get(customOverwriteGroupIsValidProvider([profile.id, group('x', proxies)]));
  // An empty group is valid, but one unknown member, here "b", makes the whole group invalid.
  expect([isGroup(), isGroup('a', 'Mine'), isGroup('a', 'b')]).toEqual([true, true, false]);
  // The type map covers groups as well as proxies, with the type as written in the source.
  expect(store.get(braskConfigProvider(profile.id)).value?.proxyTypeMap.get('Proxy')).toBe('select');
  stop();
});
