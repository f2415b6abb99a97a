/*
 * Checks the pure functions behind the app selection: what is listed, what is saved, and how picks
 * are toggled or replaced. All cases share four sample packages, of which the default props leave
 * out the system app and the one without internet access.
 */
import { expect, test } from 'vitest';
import { AccessControlProps, Package } from '../../models/access-control.ts';
import { normalizedProps, shownPackages, togglePicks, withoutVpn } from './access-control.ts';

const app = (packageName: string, label: string, more: Partial<Package> = {}) =>
  Package({ packageName, label, system: false, internet: true, lastUpdateTime: 0, ...more });
const packages = [
  app('org.example.b', 'Camera'),
  app('org.example.a', 'Maps'),
  app('org.example.phone', 'Phone', { system: true }),
  app('org.example.notes', 'Notes', { internet: false }),
];

// "phone" matches a label and a package name, yet finds nothing, because the system app is
// filtered out before the query is applied.
test.each([
  ['', [], ['org.example.b', 'org.example.a']],
  ['', ['org.example.a'], ['org.example.a', 'org.example.b']],
  ['CAM', [], ['org.example.b']],
  ['Example.A', [], ['org.example.a']],
  ['phone', [], []],
])('the list for "%s" with %j first', (query, first, expected) => {
  const shown = shownPackages(packages, AccessControlProps(), { first, query });
  expect(shown.map(({ packageName }) => packageName)).toEqual(expected);
});

test("only listed apps are saved, and only the current mode's selection is changed", () => {
  // Unknown `org.gone` and unlisted `org.example.phone` are dropped, and the rest is sorted by
  // name. `org.gone` survives in `acceptList`, which belongs to the other mode.
  const rejectList = ['org.example.b', 'org.gone', 'org.example.phone', 'org.example.a'];
  const props = AccessControlProps({ rejectList, acceptList: ['org.gone'] });
  const saved = { ...props, rejectList: ['org.example.a', 'org.example.b'] };
  expect(normalizedProps(packages, props)).toEqual(saved);
  // With no packages every pick would count as unlisted, so the same object must come back.
  expect(normalizedProps([], props)).toBe(props);
});

test('toggling selects all given names, then deselects them; other selections stay', () => {
  const props = AccessControlProps({ mode: 'acceptSelected', acceptList: ['x', 'a'], rejectList: ['r'] });
  const all = togglePicks(props, ['a', 'b']);
  expect(all).toEqual({ ...props, acceptList: ['x', 'a', 'b'] });
  // Also deselects `a`, which was selected before the first toggle.
  expect(togglePicks(all, ['a', 'b'])).toEqual({ ...props, acceptList: ['x'] });
  expect(togglePicks(props, [])).toEqual(props);
});

test('the given apps bypass the VPN in both modes', () => {
  const props = withoutVpn(AccessControlProps({ rejectList: ['x'] }), packages.slice(0, 2), [
    'org.example.a',
  ]);
  expect(props).toMatchObject({ acceptList: ['org.example.b'], rejectList: ['org.example.a'] });
});
