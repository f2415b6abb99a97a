/** Measures the delay of the line in use, of one node or of a whole group. */
import { atom } from 'jotai';
import { atomFamily, atomTree } from 'jotai-family';
import { proxiesActionProvider } from '../../../actions/proxies-action.ts';
import { setupActionProvider } from '../../../actions/setup-action.ts';
import { derived, holder, type Access } from '../../../common/atoms.ts';
import { firstNonBlank } from '../../../common/collections.ts';
import { pooledConcurrent } from '../../../common/queue.ts';
import { coreController } from '../../../core/core-controller.ts';
import { Delay } from '../../../models/proxies.ts';
import {
  delayProvider,
  groupsProvider,
  realSelectedProxyStateProvider,
  realTestUrlProvider,
} from '../../../providers/proxies.ts';
import { currentProfileIdProvider } from '../../../providers/settings.ts';
import { sessionRevisionProvider } from '../../state.ts';
import { isSpecialName, XbNodesAdapter, type XbGroupSummary, type XbLine } from './node-groups.ts';

const attempts = 3;
const cooldownSeconds = 60;

/** The shell shows half of the measured round trip. */
export const displayLatency = (milliseconds: number) => String(Math.trunc(milliseconds / 2));

/** How many measurements of a node are running. One atom for each, so that only its own row is notified. */
const measuringProvider = atomFamily((_node: string) => atom(0));

async function whileMeasuring<T>({ set }: Access, node: string, measure: () => Promise<T>): Promise<T> {
  set(measuringProvider(node), (count) => count + 1);
  try {
    return await measure();
  } finally {
    set(measuringProvider(node), (count) => count - 1);
  }
}

/** Null: never tested; 0: being measured, retries included; negative: timed out. */
export const nodeDelayProvider = atomTree((key: readonly [node: string, testUrl: string | null]) =>
  derived((get) => (get(measuringProvider(key[0])) > 0 ? 0 : get(delayProvider(key)))),
);

/** One for each session, because the next account has other lines. */
const latencyProvider = atomFamily((_session: number) => holder<number | null>(null));
const latencyRoundProvider = atom(0);

/** The last measured delay of the line in use, in milliseconds. Null before the first and after a failed one. */
export const homeLatencyProvider = atom((get) => get(latencyProvider(get(sessionRevisionProvider))));

/** Measures a line, by default the one in use, and keeps the best of three results. Never rejects. */
export async function measureLatency(
  access: Access,
  line = access.get(XbNodesAdapter.currentLine),
): Promise<void> {
  const { get, set } = access;
  const latest = latencyProvider(get(sessionRevisionProvider));
  const round = get(latencyRoundProvider) + 1;
  set(latencyRoundProvider, round);
  const target = line && proxyBehind(access, line);
  const latency = target && (await whileMeasuring(access, target.name, () => bestDelay(access, target)));
  // A dead node takes 15 seconds to fail; by then the user may have picked another.
  if (round === get(latencyRoundProvider)) set(latest, latency);
}

/** A tap on a member of a group: picks it and measures it for the home tab. */
export function pickNode(access: Access, group: XbGroupSummary, member: string): Promise<void> {
  const node = access.set(XbNodesAdapter.selectNode, group, member);
  return node ? measureLatency(access, { group: group.name, node }) : measureLatency(access);
}

interface Target {
  name: string;
  url: string;
}

/** The test URL is the one under which the group's list looks the delay up. */
function proxyBehind({ get }: Access, { group, node }: XbLine): Target | null {
  const { proxyName, testUrl } = get(realSelectedProxyStateProvider(node));
  if (isSpecialName(node) || isSpecialName(proxyName)) return null;
  const groupUrl = get(groupsProvider).find(({ name }) => name === group)?.testUrl ?? null;
  return { name: proxyName, url: firstNonBlank(testUrl, get(realTestUrlProvider(groupUrl))) };
}

async function bestDelay({ get }: Access, { name, url }: Target): Promise<number | null> {
  if (!(await get(setupActionProvider).recoverCore())) return null;
  const values: number[] = [];
  for (let attempt = 0; attempt < attempts; attempt++) {
    const delay = await coreController.getDelay(url, name).catch(() => null);
    if (delay?.value) values.push(delay.value);
  }
  // The core did not respond, which says nothing about the node.
  if (values.length === 0) return null;
  const successes = values.filter((value) => value > 0);
  const best = successes.length > 0 ? Math.min(...successes) : null;
  get(proxiesActionProvider).setDelay(Delay({ name, url, value: best ?? -1 }));
  return best;
}

/** A tap on the delay of a member: tests it once. */
export function testNode(access: Access, node: string, testUrl: string | null): Promise<void> {
  return whileMeasuring(access, node, async () => {
    if (await access.get(setupActionProvider).recoverCore()) await testOnce(access, node, testUrl);
  });
}

/** Returns the delay of a member: negative after a timeout, null if the core did not respond. Never rejects. */
async function testOnce({ get }: Access, node: string, testUrl: string | null): Promise<number | null> {
  const [delay] = await get(proxiesActionProvider).proxyDelayTest([node], testUrl);
  return delay?.value ?? null;
}

/** The running test of a group. It keeps its total when the group changes meanwhile. Null while none runs. */
export const groupTestProgressProvider = atomFamily((_group: string) =>
  holder<{ finished: number; total: number } | null>(null),
);

/** When the last group test ended, as `Date.now()`. The cooldown is shared by all groups. */
export const groupTestEndProvider = holder<number | null>(null);

/** A clock that was set back ends the cooldown. */
export function groupTestRemainingSeconds(endedAt: number | null, now = Date.now()): number {
  if (endedAt === null || now < endedAt) return 0;
  return Math.max(0, cooldownSeconds - Math.floor((now - endedAt) / 1000));
}

/** Tests every member and retries timeouts. It goes on when its list is closed. Never rejects. */
export async function testGroup(
  access: Access,
  { name, nodes, testUrl }: XbGroupSummary,
): Promise<'done' | 'running' | 'coolingDown' | 'failed'> {
  const { get, set } = access;
  const progress = groupTestProgressProvider(name);
  if (get(progress) !== null) return 'running';
  if (groupTestRemainingSeconds(get(groupTestEndProvider)) > 0) return 'coolingDown';
  const profileId = get(currentProfileIdProvider);
  const total = nodes.length;
  let finished = 0;
  let hasResults = false;
  set(progress, { finished, total });
  if (!(await get(setupActionProvider).recoverCore())) {
    set(progress, null);
    return 'failed';
  }
  await pooledConcurrent(nodes, async (node) => {
    if (profileId !== get(currentProfileIdProvider)) return;
    await whileMeasuring(access, node, async () => {
      for (let attempt = 0; attempt < attempts; attempt++) {
        const delay = await testOnce(access, node, testUrl);
        hasResults ||= delay !== null;
        if (delay === null || delay >= 0) return;
      }
    });
    set(progress, { finished: ++finished, total });
  });
  // If the core stopped meanwhile, the group may be tested again at once.
  if (hasResults) set(groupTestEndProvider, Date.now());
  set(progress, null);
  return hasResults ? 'done' : 'failed';
}
