/** The names that a profile's overwrite may refer to, and validation of those references. */
import { atomFamily, atomTree } from 'jotai-family';
import { ruleLines } from '../../values/profile-fields.ts';
import { derived, loaded } from '../common/atoms.ts';
import { mapInChunks, nextFrame } from '../common/timing.ts';
import { coreController } from '../core/core-controller.ts';
import { BraskConfig, CustomOverwriteDate } from '../models/profile-config.ts';
import type { ProxyGroup } from '../models/proxy-group.ts';
import { GroupType } from '../models/proxies.ts';
import { fromRuleText } from '../models/rule-line.ts';
import { RuleTarget } from '../models/rule.ts';
import { proxyGroupsProvider } from './database/proxy-groups.ts';

/** A profile's own configuration, as the core reads it. */
export const braskConfigProvider = atomFamily((profileId: bigint) =>
  loaded(async () => {
    // The rules are split off because they are parsed separately, in chunks; a configuration
    // without any gives an empty list.
    const { rules: lines, ...others } = await coreController.getConfig(profileId);
    await nextFrame(); // receiving a large configuration has used up this frame
    const config = BraskConfig.read(others);
    const rules = await mapInChunks(ruleLines.read(lines ?? []), (line) => fromRuleText(line));
    // Groups come after proxies, so if both use a name, the map keeps the group's type.
    const types = [
      ...config.proxies.map(({ name, type }) => [name, type] as const),
      ...config.proxyGroups.map(({ name, type }) => [name, String(GroupType.wire[type])] as const),
    ];
    // The parsed rules must follow the spread to replace any `rules` that `BraskConfig.read`
    // filled in.
    return { ...config, rules, proxyTypeMap: new Map<string, string>(types) };
  }),
);

/** The editors' options. Until the core responds, or if it fails, they are based on the stored groups alone. */
export const customOverwriteDateProvider = atomFamily((profileId: bigint) =>
  derived((get): CustomOverwriteDate => {
    const { proxies, proxyProviders, subRules } = get(braskConfigProvider(profileId)).value ?? BraskConfig();
    // The stored groups are used instead of the core's `proxyGroups`, so a stored group can be
    // referred to even if the core's answer lacks it.
    const proxyGroups = get(proxyGroupsProvider(profileId)) ?? [];
    const names = [...proxies, ...proxyGroups].map(({ name }) => name);
    // Rule targets are the built-in names plus those of proxies and groups; the sets drop
    // duplicates.
    return CustomOverwriteDate({
      proxies,
      proxyGroups,
      proxyProviders: new Set(proxyProviders),
      ruleTargets: new Set([...RuleTarget.names, ...names]),
      subRules: new Set(subRules),
    });
  }),
);

/** Keyed by profile ID and the value to validate. */
const validity = <T>(isValid: (value: T, known: CustomOverwriteDate) => boolean) =>
  atomTree(([profileId, value]: readonly [profileId: bigint, value: T]) =>
    derived((get) => isValid(value, get(customOverwriteDateProvider(profileId)))),
  );
type Names = readonly string[];
/**
 * A null or empty list is valid, as it refers to nothing. With A and B known, [A, B] passes and
 * [A, X] fails.
 */
const areAmong = (names: Names | null, known: ReadonlySet<string>) =>
  names?.every((name) => known.has(name)) ?? true;

/**
 * Unlike a null list, a null target is invalid: a single reference has to name something.
 */
export const customOverwriteTargetIsValidProvider = validity(
  (target: string | null, { ruleTargets }) => target !== null && ruleTargets.has(target),
);
export const customOverwriteProxyProviderIsValidProvider = validity(
  (name: string | null, { proxyProviders }) => name !== null && proxyProviders.has(name),
);
export const customOverwriteUseIsValidProvider = validity((use: Names, { proxyProviders }) =>
  areAmong(use, proxyProviders),
);
/**
 * Checked against the rule targets, so a group's members may be built-in targets or other groups
 * as well as proxies.
 */
export const customOverwriteProxiesIsValidProvider = validity((proxies: Names, { ruleTargets }) =>
  areAmong(proxies, ruleTargets),
);
/**
 * Both lists must pass: one unknown provider in `use` makes the group invalid even if its
 * `proxies` are all known.
 */
export const customOverwriteGroupIsValidProvider = validity(
  ({ proxies, use }: ProxyGroup, { ruleTargets, proxyProviders }) =>
    areAmong(proxies, ruleTargets) && areAmong(use, proxyProviders),
);
