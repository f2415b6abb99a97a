/** Reloads the groups, switches a group's proxy, tests delays and refreshes providers. */
import { commonPrint } from '../common/app-log.ts';
import { action, Action } from '../common/atoms.ts';
import { firstNonBlank } from '../common/collections.ts';
import { debouncer, retry } from '../common/timing.ts';
import { coreController, NoResponse } from '../core/core-controller.ts';
import { Delay, updatingProviderKey, type ExternalProvider, type Group } from '../models/proxies.ts';
import { selectedMapProvider } from '../providers/current-profile.ts';
import {
  DelayDataSource,
  delayDataSourceProvider,
  groupsProvider,
  Providers,
  realSelectedProxyStateProvider,
  realTestUrlProvider,
} from '../providers/proxies.ts';
import { CheckIpNum } from '../providers/running.ts';
import { isUpdatingProvider } from '../providers/screen-state.ts';
import {
  appSettingProvider,
  currentProfileIdProvider,
  proxiesStyleSettingProvider,
} from '../providers/settings.ts';
import { hasOwnProxiesProvider } from '../providers/setup-input.ts';
import { ComputeGroupsState } from '../models/task-data.ts';
import { toGroups } from '../tasks/groups.ts';
import { changeCurrentProfile } from './profiles/change-current-profile.ts';

class ProxiesAction extends Action {
  readonly #reload = debouncer();
  readonly #changes = new Map<string, ReturnType<typeof debouncer>>();
  readonly #results: Delay[] = [];
  #round = 0;

  /** If reloads overlap, the last one started wins. */
  async updateGroups(): Promise<void> {
    commonPrint.log('updateGroups');
    const round = ++this.#round;
    // Right after a set-up the core may not have its proxies yet.
    const isEmpty = (groups: Group[]) => groups.length === 0 && round === this.#round;
    const groups = await retry(() => this.#loadGroups(), isEmpty).catch((error: unknown) => {
      commonPrint.log(`updateGroups error: ${String(error)}`, 'warning');
      // A core that has crashed comes back with the same groups.
      return error instanceof NoResponse ? this.get(groupsProvider) : [];
    });
    if (round === this.#round) this.set(groupsProvider, groups);
  }

  updateGroupsDebounce(): void {
    this.#reload.call(() => this.updateGroups());
  }

  async #loadGroups(): Promise<Group[]> {
    if (!this.get(hasOwnProxiesProvider)) return [];
    const proxiesData = await coreController.getProxies();
    return toGroups(
      ComputeGroupsState({
        proxiesData,
        sortType: this.get(proxiesStyleSettingProvider).sortType,
        delayMap: this.get(delayDataSourceProvider),
        selectedMap: this.get(selectedMapProvider),
        defaultTestUrl: this.get(appSettingProvider).testUrl,
      }),
    );
  }

  /** Debounced per group, so that a selection in one does not replace a pending one in another. */
  changeProxyDebounce(group: string, proxy: string): void {
    const change = this.#changes.get(group) ?? debouncer();
    this.#changes.set(group, change);
    const profileId = this.get(currentProfileIdProvider);
    change.call(async () => {
      // Another profile may have a group of the same name.
      if (profileId !== this.get(currentProfileIdProvider)) return;
      await this.changeProxy(group, proxy);
      this.updateGroupsDebounce();
    });
  }

  /** Sends the pending selections now. */
  sendSelections(): void {
    for (const change of this.#changes.values()) void change.flush();
  }

  /** An empty proxy name leaves the choice to the group. */
  async changeProxy(group: string, proxy: string): Promise<void> {
    await coreController.changeProxy(group, proxy);
    if (this.get(appSettingProvider).closeConnections) await coreController.closeConnections();
    else await coreController.resetConnections();
    this.set(CheckIpNum.add);
  }

  /**
   * Tests the proxies that the names (possibly groups) resolve to. Returns the results; an error counts as a timeout.
   */
  async proxyDelayTest(names: readonly string[], testUrl: string | null): Promise<Delay[]> {
    const tested = names.map((name) => this.#testedProxy(name, testUrl)).filter(({ name }) => name !== '');
    const marks = tested.map((proxy) => Delay({ ...proxy, value: 0 }));
    // Queue the "running" marks behind pending results, so that an older result cannot replace one and a long run of
    // tests stays cheap.
    if (this.#results.length > 0) this.#results.push(...marks);
    else this.set(DelayDataSource.setDelay, ...marks);
    return Promise.all(
      tested.map(async ({ name, url }) => {
        const failed = () => Delay({ name, url, value: -1 });
        const delay = await coreController.getDelay(url, name).catch(failed);
        this.setDelay(delay);
        return delay;
      }),
    );
  }

  #testedProxy(group: string, givenUrl: string | null) {
    const { proxyName, testUrl } = this.get(realSelectedProxyStateProvider(group));
    return { name: proxyName, url: firstNonBlank(testUrl, this.get(realTestUrlProvider(givenUrl))) };
  }

  /** Results arrive in bursts, so they are published in batches. */
  setDelay(delay: Delay): void {
    if (this.#results.push(delay) > 1) return;
    setTimeout(() => this.set(DelayDataSource.setDelay, ...this.#results.splice(0)), 30);
  }

  /** Returns an error message, or an empty string on success. */
  async updateProvider({ name }: ExternalProvider): Promise<string> {
    const isUpdating = isUpdatingProvider(updatingProviderKey(name));
    this.set(isUpdating, true);
    try {
      const problem = await coreController.updateExternalProvider(name);
      if (!problem) this.set(Providers.setProvider, await coreController.getExternalProvider(name));
      return problem;
    } finally {
      this.set(isUpdating, false);
    }
  }

  updateCurrentGroupName(name: string): void {
    changeCurrentProfile(this, (profile) =>
      profile.currentGroupName === name ? profile : { ...profile, currentGroupName: name },
    );
  }

  updateCurrentUnfoldSet(unfoldSet: ReadonlySet<string>): void {
    changeCurrentProfile(this, (profile) => ({ ...profile, unfoldSet }));
  }
}

export const proxiesActionProvider = action(ProxiesAction);
