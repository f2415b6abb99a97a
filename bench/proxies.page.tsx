/** The page for `proxies.ts`: the real screens with 5000 proxies, 1000 requests and 1000 log lines. */
import { Provider } from 'jotai';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { now } from '../values/time.ts';
import { proxiesActionProvider } from '../src/actions/proxies-action.ts';
import { newStore } from '../src/common/atoms.ts';
import { appLocalizationsProvider, loadAppLocalizations } from '../src/l10n/localizations.ts';
import { Metadata, TrackerInfo } from '../src/models/connections.ts';
import { Log } from '../src/models/log.ts';
import { newProfile } from '../src/models/profile.ts';
import { Delay, Group, Proxy } from '../src/models/proxies.ts';
import { NavigatorView } from '../src/navigation/NavigatorView.tsx';
import { Logs, Requests } from '../src/providers/activity.ts';
import { Profiles } from '../src/providers/database/profiles.ts';
import { groupsProvider } from '../src/providers/proxies.ts';
import {
  appSettingProvider,
  currentProfileIdProvider,
  proxiesStyleSettingProvider,
} from '../src/providers/settings.ts';
import { viewSizeProvider } from '../src/providers/view.ts';
import { Theme } from '../src/theme/Theme.tsx';
import { LogsView } from '../src/views/activity/LogsView.tsx';
import { RequestsView } from '../src/views/activity/RequestsView.tsx';
import { ProxiesView } from '../src/views/proxies/ProxiesView.tsx';

/**
 * One store is filled with data directly, and each screen that `show` renders reads from it, so
 * switching screens keeps the same proxies, requests and log lines. The functions published as
 * globals at the end are called from outside the page: one picks a screen, one finds the element
 * to scroll, and one times how soon new delays are drawn.
 */
const store = newStore();
const all = Array.from({ length: 5000 }, (_, i) => Proxy({ name: `🇭🇰 Hong Kong ${i}`, type: 'Shadowsocks' }));
store.set(appLocalizationsProvider, await loadAppLocalizations('en'));
store.set(viewSizeProvider, { width: innerWidth, height: innerHeight });
store.set(groupsProvider, [Group({ type: 'Selector', name: 'Proxy', hidden: false, all })]);
const profile = { ...newProfile({ label: 'Large' }), unfoldSet: new Set(['Proxy']) };
// The profile is stored before its id becomes the current one, so the current id does not point at
// a profile that is still absent.
await store.set(Profiles.putProfile, profile);
store.set(currentProfileIdProvider, profile.id);

for (let i = 0; i < 1000; i++) {
  const metadata = Metadata({ network: 'tcp', host: `site${i}.test`, destinationPort: '443' });
  const chains = [all[i]!.name, 'Proxy'];
  store.set(
    Requests.add,
    TrackerInfo({ id: `${i}`, start: now(), metadata, chains, rule: 'MATCH', rulePayload: '' }),
  );
  // The text repeats 1 + (i % 8) times: once for entry 0, eight times for entry 7, once again for
  // entry 8. The rows therefore differ in length.
  store.set(Logs.add, Log({ payload: `[APP] ${i} ${'something happened '.repeat(1 + (i % 8))}` }));
}

/**
 * Two keys share one component. The style setting written in `show` is what tells them apart.
 */
const screens = { tab: ProxiesView, list: ProxiesView, requests: RequestsView, logs: LogsView };
export type Screen = keyof typeof screens;
const root = createRoot(document.getElementById('root')!);

function show(screen: Screen) {
  const View = screens[screen];
  store.set(proxiesStyleSettingProvider, (style) => ({ ...style, type: screen === 'list' ? 'list' : 'tab' }));
  // The tree is committed before `show` returns. The key forces a fresh mount even between `tab`
  // and `list`, which would otherwise be the same component and keep its state.
  flushSync(() =>
    root.render(
      <Provider store={store}>
        <Theme>
          <NavigatorView>
            <View key={screen} />
          </NavigatorView>
        </Theme>
      </Provider>,
    ),
  );
}

const nextFrame = () => new Promise<number>((drawn) => requestAnimationFrame(drawn));

/**
 * Checks once per frame and returns the first element, in document order, whose content is more
 * than ten times its visible height: with 600 px visible, over 6000 px of content.
 */
async function longList(): Promise<Element> {
  const isLong = ({ scrollHeight, clientHeight }: Element) =>
    scrollHeight > 10 * clientHeight && clientHeight > 0;
  for (;;) {
    await nextFrame();
    const list = [...document.querySelectorAll('main *')].find(isLong);
    if (list) return list;
  }
}

/** Sets a delay for the first `count` proxies. Returns the time until their cards show it. */
async function showDelays(count: number, value: number): Promise<number> {
  const { testUrl: url } = store.get(appSettingProvider);
  const start = performance.now();
  for (const { name } of all.slice(0, count))
    store.get(proxiesActionProvider).setDelay(Delay({ name, url, value }));
  // Relies on the cells being in the same order as `all`. They are collected once, so the tab must
  // be drawn by now: with no cells, the wait below ends at once.
  const cells = [...document.querySelectorAll('[role=tabpanel] [data-state]')].slice(0, count);
  // The value must differ from the one already shown, or there is nothing to wait for.
  while (cells.some((cell) => !cell.textContent.endsWith(`${value} ms`))) await nextFrame();
  return performance.now() - start;
}

const parts = { show, longList, showDelays };
export type Parts = typeof parts;
// Comes after the top-level awaits, so once these globals exist the store is filled.
Object.assign(globalThis, parts);
