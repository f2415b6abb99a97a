/** What `proxies.ts` opens in the browser: the real screen over 5000 proxies. */
import { Provider } from 'jotai';
import { createRoot } from 'react-dom/client';
import { proxiesActionProvider } from '../src/actions/proxies-action.ts';
import { newStore } from '../src/common/atoms.ts';
import { appLocalizationsProvider, loadAppLocalizations } from '../src/l10n/localizations.ts';
import { newProfile } from '../src/models/profile.ts';
import { Delay, Group, Proxy } from '../src/models/proxies.ts';
import { NavigatorView } from '../src/navigation/NavigatorView.tsx';
import { Profiles } from '../src/providers/database/profiles.ts';
import { groupsProvider } from '../src/providers/proxies.ts';
import { appSettingProvider, currentProfileIdProvider } from '../src/providers/settings.ts';
import { viewSizeProvider } from '../src/providers/view.ts';
import { Theme } from '../src/theme/Theme.tsx';
import { ProxiesView } from '../src/views/proxies/ProxiesView.tsx';

const store = newStore();
const all = Array.from({ length: 5000 }, (_, i) => Proxy({ name: `🇭🇰 Hong Kong ${i}`, type: 'Shadowsocks' }));
store.set(appLocalizationsProvider, await loadAppLocalizations('en'));
store.set(viewSizeProvider, { width: innerWidth, height: innerHeight });
store.set(groupsProvider, [Group({ type: 'Selector', name: 'Proxy', hidden: false, all })]);
const profile = newProfile({ label: 'Large' });
await store.set(Profiles.putProfile, profile);
store.set(currentProfileIdProvider, profile.id);

createRoot(document.getElementById('root')!).render(
  <Provider store={store}>
    <Theme>
      <NavigatorView>
        <ProxiesView />
      </NavigatorView>
    </Theme>
  </Provider>,
);

const nextFrame = () => new Promise<number>((drawn) => requestAnimationFrame(drawn));

/** Scrolls from top to bottom, faster than a finger does. Answers how long each frame took, in milliseconds. */
async function scrollThrough(): Promise<number[]> {
  const list = document.querySelector('[role=tabpanel]')!.firstElementChild!;
  const frames: number[] = [];
  let last = await nextFrame();
  for (let top = -1; top < list.scrollTop;) {
    top = list.scrollTop;
    list.scrollTop += 300;
    const now = await nextFrame();
    frames.push(now - last);
    last = now;
  }
  list.scrollTop = 0;
  await nextFrame();
  return frames;
}

/** Hands over a delay for each of the first proxies. Answers how long it took until their cards show it. */
async function showDelays(count: number, value: number): Promise<number> {
  const { testUrl: url } = store.get(appSettingProvider);
  const start = performance.now();
  for (const { name } of all.slice(0, count))
    store.get(proxiesActionProvider).setDelay(Delay({ name, url, value }));
  const cells = [...document.querySelectorAll('[role=tabpanel] [data-state]')].slice(0, count);
  while (cells.some((cell) => !cell.textContent.endsWith(`${value} ms`))) await nextFrame();
  return performance.now() - start;
}

const parts = { scrollThrough, showDelays };
export type Parts = typeof parts;
Object.assign(globalThis, parts);
