/*
 * Feeds a small answer of the core through ProxiesData.read into toGroups and checks the resulting
 * groups, their members and their order. The helper groups packs sort type, delays and the user's
 * picks into one state, and members narrows the result to the names in a single group. The
 * expected orders follow from the entries in response, so a change there can shift several tests.
 */
import { expect, test } from 'vitest';
import { parseJson } from '../../values/exact-json.ts';
import { ProxiesData } from '../models/proxies.ts';
import type { ProxiesSortType } from '../models/settings.ts';
import { ComputeGroupsState } from '../models/task-data.ts';
import { toGroups } from './groups.ts';

const url = 'https://test.example';
/**
 * The member "gone" has no entry, "constructor" would be found on the prototype of a plain object,
 * and "C" tells code unit order from alphabetical order.
 */
const response = `{"all":["GLOBAL","Pick","Auto"],"proxies":{
  "DIRECT":{"name":"DIRECT","type":"Direct"},
  "b":{"name":"b","type":"Socks5"},"a":{"name":"a","type":"Http"},"C":{"name":"C","type":"Http"},
  "constructor":{"name":"constructor","type":"Http"},
  "GLOBAL":{"name":"GLOBAL","type":"Selector","now":"Pick","all":["Pick","gone","DIRECT"],"hidden":false},
  "Pick":{"name":"Pick","type":"Selector","now":"b","all":["Auto","b","a","C","constructor"],"hidden":true,"icon":"i"},
  "Auto":{"name":"Auto","type":"URLTest","now":"a","all":["a"],"hidden":false,"testUrl":"${url}/own"}}}`;

type Delays = [url: string, [name: string, delay: number][]][];

const groups = (sortType: ProxiesSortType, delays: Delays = [], picks: [string, string][] = []) =>
  toGroups(
    ComputeGroupsState({
      proxiesData: ProxiesData.read(parseJson(response)),
      sortType,
      delayMap: new Map(delays.map(([at, values]) => [at, new Map(values)])),
      selectedMap: new Map(picks),
      defaultTestUrl: url,
    }),
  );
/**
 * Index 1 is Pick, the second name in the core's "all".
 */
const members = (...given: Parameters<typeof groups>) => groups(...given)[1]?.all.map(({ name }) => name);

test('groups keep the core’s order and drop unknown members', () => {
  expect(
    groups('none').map(({ name, hidden, icon, testUrl, now }) => [name, hidden, icon, testUrl, now]),
  ).toEqual([
    ['GLOBAL', false, '', null, 'Pick'],
    ['Pick', true, 'i', null, 'b'],
    ['Auto', false, '', `${url}/own`, 'a'],
  ]);
  expect(groups('none')[0]?.all.map(({ name }) => name)).toEqual(['Pick', 'DIRECT']);
});

test('members are sorted by name or by the delay of the proxy they resolve to', () => {
  expect(members('none')).toEqual(['Auto', 'b', 'a', 'C', 'constructor']);
  expect(members('name')).toEqual(['Auto', 'C', 'a', 'b', 'constructor']);
  const delays: Delays = [
    [url, [['a', 120], ['b', -1], ['constructor', 35]]], // prettier-ignore
    [`${url}/own`, [['a', 50]]],
  ];
  // Pick has no test URL, so the default one counts: constructor 35, Auto 50 through a at Auto's
  // own URL, a 120, C unmeasured (1e8), b failed (2e8).
  expect(members('delay', delays)).toEqual(['constructor', 'Auto', 'a', 'C', 'b']);
});

test.each([
  ['the core’s choice if the user selected nothing', [], ['DIRECT', 'Pick']],
  ['the user’s selection, which the core may not know yet', [['Pick', 'a']], ['Pick', 'DIRECT']],
  ['the core’s choice if the selected proxy is gone', [['Pick', 'gone']], ['DIRECT', 'Pick']],
] as [string, [string, string][], string[]][])('a nested group is sorted by %s', (_, picks, order) => {
  // Pick ranks 90 through b or 10 through a, against 50 for DIRECT. The delay of 10 for "gone"
  // would put Pick first if the vanished selection were still followed.
  const delays: Delays = [[url, [['DIRECT', 50], ['a', 10], ['gone', 10], ['b', 90]]]]; // prettier-ignore
  expect(groups('delay', delays, picks)[0]?.all.map(({ name }) => name)).toEqual(order);
});
