/** The global rules, and each profile's added, disabled and custom rules. */
import { atomFamily } from 'jotai-family';
import { rulesDao, type RuleList } from '../../database/rules-dao.ts';
import type { RuleScene } from '../../models/overwrite.ts';
import type { Rule } from '../../models/rule.ts';
import {
  moveWithKey,
  replaceOrInsert,
  storedList,
  storedValue,
  writeThrough,
  type ListChange,
} from './stored-list.ts';

export const globalRulesProvider = storedList(() => rulesDao.globalRules());

/** Keyed by profile ID. */
export const profileAddedRulesProvider = atomFamily((id: bigint) =>
  storedList(() => rulesDao.addedRules(id)),
);
export const profileCustomRulesProvider = atomFamily((id: bigint) =>
  storedList(() => rulesDao.customRules(id)),
);
export const customRulesCountProvider = atomFamily((id: bigint) =>
  storedValue(() => rulesDao.customRulesCount(id)),
);
export const profileDisabledRuleIdsProvider = atomFamily((id: bigint) =>
  storedList(() => rulesDao.disabledRuleIds(id)),
);

export const GlobalRules = {
  putRule: writeThrough(globalRulesProvider, (rules, rule: Rule) => put(rules, rule, null)),
  deleteRules: writeThrough(globalRulesProvider, (rules, ids: readonly bigint[]) => remove(rules, ids)),
  /** Moves a rule in front of the one at index `to`. */
  reorder: writeThrough(globalRulesProvider, (rules, from: number, to: number) =>
    move(rules, from, to, null),
  ),
};

/** The same operations as `GlobalRules`, for one of a profile's lists. */
const changesOf = (list: typeof profileAddedRulesProvider, scene: RuleScene) => ({
  putRule: writeThrough(list, (rules, profileId: bigint, rule: Rule) =>
    put(rules, rule, { profileId, scene }),
  ),
  deleteRules: writeThrough(list, (rules, _profileId: bigint, ids: readonly bigint[]) => remove(rules, ids)),
  reorder: writeThrough(list, (rules, profileId: bigint, from: number, to: number) =>
    move(rules, from, to, { profileId, scene }),
  ),
});
export const ProfileAddedRules = changesOf(profileAddedRulesProvider, 'added');
export const ProfileCustomRules = changesOf(profileCustomRulesProvider, 'custom');

export const ProfileDisabledRuleIds = {
  disableRule: writeThrough(profileDisabledRuleIdsProvider, (ids, profileId: bigint, id: bigint) => ({
    items: ids.includes(id) ? ids : [...ids, id],
    write: () => rulesDao.putDisabledLink(profileId, id),
  })),
  enableRule: writeThrough(profileDisabledRuleIdsProvider, (ids, profileId: bigint, id: bigint) => ({
    items: ids.filter((other) => other !== id),
    write: () => rulesDao.deleteDisabledLink(profileId, id),
  })),
};

/** A changed rule keeps its position. A new one comes first, unless it has its own order key. */
function put(rules: readonly Rule[], rule: Rule, list: RuleList | null): ListChange<Rule> {
  const known = rules.find(({ id }) => id === rule.id);
  if (known || rule.order) {
    const placed = { ...rule, order: (known ?? rule).order };
    return { items: replaceOrInsert(rules, placed, 'first'), write: () => rulesDao.putRule(placed, list) };
  }
  const { items, changed } = moveWithKey([rule, ...rules], 0, 0);
  return { items, write: () => rulesDao.putRule(rule, list, changed) };
}

const remove = (rules: readonly Rule[], ids: readonly bigint[]): ListChange<Rule> => {
  const removed = new Set(ids);
  return { items: rules.filter(({ id }) => !removed.has(id)), write: () => rulesDao.deleteRules(ids) };
};

function move(rules: readonly Rule[], from: number, to: number, list: RuleList | null): ListChange<Rule> {
  const { items, changed } = moveWithKey(rules, from, to);
  return { items, write: () => rulesDao.setOrder(changed, list) };
}
