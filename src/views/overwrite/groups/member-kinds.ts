/** The differences between a group's proxy members and its provider members. */
import type { AppLocalizations } from '../../../l10n/localizations.ts';
import type { BraskConfig, CustomOverwriteDate } from '../../../models/profile-config.ts';
import type { ProxyGroup } from '../../../models/proxy-group.ts';
import { GroupType } from '../../../models/proxies.ts';
import { RuleTarget } from '../../../models/rule.ts';
import {
  customOverwriteProxiesIsValidProvider,
  customOverwriteProxyProviderIsValidProvider,
  customOverwriteTargetIsValidProvider,
  customOverwriteUseIsValidProvider,
} from '../../../providers/overwrite.ts';
import type { ChoiceSection } from '../ChoicePage.tsx';

interface Known {
  config: BraskConfig;
  data: CustomOverwriteDate;
}

/** The names that can still be added. */
type Candidates = (group: ProxyGroup, known: Known, texts: AppLocalizations) => ChoiceSection[];

/**
 * Has the same keys as `providers`, so views can work with either kind without branching. `as
 * const` keeps `list` and `includesAll` as literal types, which lets callers use them to index a
 * `ProxyGroup`.
 */
const proxies = {
  list: 'proxies',
  includesAll: 'includeAllProxies',
  isValid: customOverwriteTargetIsValidProvider,
  areValid: customOverwriteProxiesIsValidProvider,
  textsOf: (texts: AppLocalizations) => ({
    select: texts.selectProxies,
    abnormal: texts.proxyDetectedAbnormal,
    includeAll: texts.includeAllProxies,
    includeAllTip: texts.includeAllProxiesTip,
    members: texts.proxies,
    empty: texts.proxiesEmpty,
    invalid: texts.invalidProxy,
    add: texts.addProxies,
  }),
  // The type from the configuration comes first. A built-in target missing there shows its own
  // name in lower case, so DIRECT gives "direct", and an unknown name has no detail.
  detailOf: ({ config }: Known, name: string) =>
    config.proxyTypeMap.get(name) ?? (isBasic(name) ? name.toLowerCase() : undefined),
  candidates: ((group, { data }, texts) => {
    // Holds the group's own name too, so that a group is not offered as a member of itself.
    const taken = new Set([...(group.proxies ?? []), group.name]);
    const free = <T extends { name: string }>(items: readonly T[]) =>
      items.filter(({ name }) => !taken.has(name));
    const basic = free(RuleTarget.names.map((name) => ({ name, detail: name.toLowerCase() })));
    // A renamed group is still known by its old name until it is saved.
    const otherGroups = data.proxyGroups.filter(({ id }) => id !== group.id);
    const groups = free(otherGroups).map(({ name, type }) => ({
      name,
      detail: String(GroupType.wire[type]),
    }));
    const others = free(data.proxies).map(({ name, type }) => ({ name, detail: type }));
    // Built-in targets do not count here: if no other group or proxy is left, the result is empty
    // even when DIRECT could still be added.
    if (groups.length + others.length === 0) return [];
    return [
      { title: texts.basicStrategy, choices: basic },
      { title: texts.proxyGroup, choices: groups },
      { title: texts.proxies, choices: others },
    ];
  }) satisfies Candidates,
} as const;

/**
 * The cast widens the element type, since `includes` on a list of literals would not accept an
 * arbitrary string. The constant may follow `proxies` because it is read only when `detailOf`
 * runs.
 */
const isBasic = (name: string) => (RuleTarget.names as readonly string[]).includes(name);

const providers = {
  list: 'use',
  includesAll: 'includeAllProviders',
  isValid: customOverwriteProxyProviderIsValidProvider,
  areValid: customOverwriteUseIsValidProvider,
  textsOf: (texts: AppLocalizations) => ({
    select: texts.selectProxyProviders,
    abnormal: texts.proxyProviderDetectedAbnormal,
    includeAll: texts.includeAllProxyProviders,
    includeAllTip: texts.includeAllProxyProvidersTip,
    members: texts.proxyProviders,
    empty: texts.proxyProvidersEmpty,
    invalid: texts.invalidProxyProvider,
    add: texts.addProxyProviders,
  }),
  detailOf: () => undefined,
  candidates: ((group, { config }, texts) => {
    // Without a `use` list the optional call gives undefined, so every provider is offered. The
    // section is returned even if it has no choices, unlike for proxies.
    const free = config.proxyProviders.filter((name) => !group.use?.includes(name));
    return [{ title: texts.proxyProviders, choices: free.map((name) => ({ name })) }];
  }) satisfies Candidates,
} as const;

export const memberKinds = { proxies, providers };
export type MemberKind = (typeof memberKinds)[keyof typeof memberKinds];
