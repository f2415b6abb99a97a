import { expect, test } from 'vitest';
import { newStore } from '../common/atoms.ts';
import { newProfile } from '../models/profile.ts';
import { profilesProvider } from './database/profiles.ts';
import { moreToolsSelectorStateProvider, navigationStateProvider } from './navigation.ts';
import { initProvider } from './running.ts';
import { appSettingProvider } from './settings.ts';
import { viewSizeProvider } from './view.ts';

const labels = (items: readonly { label: string }[]) => items.map(({ label }) => label).join(' ');

test.each([
  [600, false, 'dashboard profiles tools', 'requests connections resources'],
  [600, true, 'dashboard profiles tools', 'requests connections resources logs'],
  [600.5, true, 'dashboard profiles requests connections logs tools', 'resources'],
])('at a width of %d with logs %s, each page is offered in one place', (width, openLogs, bar, more) => {
  const store = newStore();
  store.set(viewSizeProvider, { width, height: 800 });
  store.set(appSettingProvider, (setting) => ({ ...setting, openLogs }));
  expect(labels(store.get(navigationStateProvider).navigationItems)).toBe(bar);
  expect(labels(store.get(moreToolsSelectorStateProvider))).toBe(more);
});

test('a stored profile shows the proxies page only until the core has reported its groups', () => {
  const store = newStore();
  const offered = () => labels(store.get(navigationStateProvider).navigationItems);
  store.set(profilesProvider, [newProfile({ label: 'A' })]);
  expect(offered()).toContain('proxies');
  store.set(initProvider, true);
  expect(offered()).not.toContain('proxies');
});
