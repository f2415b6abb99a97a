/** The final configuration and the groups of a large profile. */
import { dump } from 'js-yaml';
import { parseJson } from '../values/exact-json.ts';
import { Dns, PatchBraskConfig } from '../src/models/core-settings.ts';
import { ProxiesData } from '../src/models/proxies.ts';
import { ComputeGroupsState, MakeRealProfileState } from '../src/models/task-data.ts';
import { finalConfig } from '../src/tasks/final-config/final-config.ts';
import { toGroups } from '../src/tasks/groups.ts';
import { compare, type Figure } from './figure.ts';
import { largeProfile } from './large-profile.ts';

/**
 * Both figures compare the app's own code with a plain library call on the same large profile. A
 * ratio stays meaningful on a faster or slower computer, where a time in milliseconds would not.
 */
export async function taskFigures(): Promise<Figure[]> {
  const profile = largeProfile();
  const state = MakeRealProfileState({
    profilesPath: '/home/profiles',
    profileId: 1n,
    rawConfig: profile,
    realPatchConfig: PatchBraskConfig({ dns: Dns() }),
    overrideDns: false,
    appendSystemDns: false,
    proxyGroups: [],
    rules: [],
    addedRules: [],
    defaultUA: 'agent',
  });
  const config = await compare(9, { ours: () => finalConfig(state), library: () => dump(profile) });

  const response = coreResponse(profile);
  const testUrl = 'https://example.org/generate_204';
  // Spreads the delays from -1 to 898 in a fixed but scattered order: proxy 0 gets -1, proxy 1
  // gets 718 and proxy 2 gets 537. Sorting by delay thus has real work to do, and each run sees
  // the same input.
  const delays = profile.proxies.map(({ name }, i) => [name, ((i * 7919) % 900) - 1] as const);
  // Filed under the same URL that the state names as its default, so the two match.
  const delayMap = new Map([[testUrl, new Map(delays)]]);
  // Both sides start from the response text. A value of 3 means that parsing, reading and grouping
  // together take three times as long as `JSON.parse` alone.
  const groups = await compare(31, {
    ours: () =>
      toGroups(
        ComputeGroupsState({
          proxiesData: ProxiesData.read(parseJson(response)),
          sortType: 'delay',
          delayMap,
          selectedMap: new Map(),
          defaultTestUrl: testUrl,
        }),
      ),
    plain: () => JSON.parse(response) as unknown,
  });
  return [
    {
      name: 'final configuration, against js-yaml writing the profile',
      value: config.ours / config.library,
      bound: 0.6,
    },
    {
      name: 'groups of 5000 proxies, against JSON.parse of the response',
      value: groups.ours / groups.plain,
      bound: 3,
    },
  ];
}

function coreResponse(profile: ReturnType<typeof largeProfile>): string {
  const proxies = profile.proxies.map(({ name }) => [name, { name, type: 'Ss' }]);
  // The first member is the selected one, so a group must not be empty for `now` to be present.
  const groups = profile['proxy-groups'].map(({ name, proxies: all }) => [
    name,
    { name, type: 'Selector', now: all[0], all, hidden: false, icon: '' },
  ]);
  const all = profile['proxy-groups'].map(({ name }) => name);
  // Groups are spread last, so a group would replace a proxy of the same name. The outer `all`
  // lists the names of the groups, not of the proxies.
  return JSON.stringify({ proxies: Object.fromEntries([...proxies, ...groups]), all });
}
