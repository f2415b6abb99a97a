import { describe, expect, test } from 'vitest';
import { AccessControlProps, filterAndSortPackages, Package } from './access-control.ts';
import { filterTrackerInfos, Metadata, TrackerInfo } from './connections.ts';
import { ActionResult, resultOf } from './core-protocol.ts';
import { currentLogTime, filterLogs, Log, type LogLevel } from './log.ts';
import { Group } from './proxies.ts';
import { trafficText } from './traffic.ts';

test.each([
  [0, '0B'], [1023, '1023B'], [1024, '1KB'], [1126, '1.1KB'], [1536, '1.5KB'], [1_048_575, '1024KB'],
  [10 * 1024 ** 2, '10MB'], [1024 ** 5, '1024TB'], [2n ** 40n, '1TB'],
])('%s bytes are %s', (bytes, text) => expect(trafficText(bytes)).toBe(text)); // prettier-ignore

test('a core response is a success unless it has an error code', () => {
  const response = (more: object) => resultOf(ActionResult.read({ method: 'getConfig', ...more }));
  expect(response({ data: { a: 1 } })).toEqual({ ok: true, value: { a: 1 } });
  expect(response({ data: 'bad file', code: -1 })).toEqual({ ok: false, message: 'bad file' });
  expect(() => response({ code: 1 })).toThrow('`1` is not one of the supported values: 0, -1');
  expect(() => ActionResult.read({})).toThrow(
    'A value must be provided. Supported values: message, initBrask, ',
  );
});

test.each([['Selector', 'Selector'], ['URLTEST', 'URLTest'], ['load-balance', 'LoadBalance']])(
  'the group type %s', (type, name) => {
    const group = Group.read({ name: 'a', type });
    expect([group.type, Group.read(Group.write(group)).type]).toEqual([name, name]);
    expect(() => Group.read({ name: 'a', type: 'smart' })).toThrow('`smart` is not one of');
  },
); // prettier-ignore

describe('logs', () => {
  const log = (logLevel: LogLevel, payload: string) => Log({ logLevel, payload });
  const logs = [log('warning', 'a'), log('error', 'Warn the user'), log('info', 'b')];

  test('are timestamped on arrival', () => {
    const before = currentLogTime();
    const read = Log.read({ Payload: 'x', dateTime: '1999-01-01 00:00:00' });
    expect(read).toMatchObject({ logLevel: 'info', payload: 'x' });
    expect(read.dateTime >= before).toBe(true);
    expect(read.dateTime).toMatch(/^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/);
  });

  test('are filtered by level and text', () => {
    expect(filterLogs(logs, [], 'WARN')).toEqual(logs.slice(0, 2));
    expect(filterLogs(logs, ['error'], '')).toEqual(logs.slice(1, 2));
    expect(filterLogs(logs, ['error', 'info'], '')).toEqual([]);
  });
});

test('connections are filtered by proxy, process and text', () => {
  const tracker = (id: string, chains: string[], metadata: Metadata) =>
    TrackerInfo({ id, chains, metadata, start: { us: 0, utc: true }, rule: 'MATCH', rulePayload: '' });
  const infos = [
    tracker('1', ['DIRECT', 'Auto'], Metadata({ host: 'Mail.example', destinationIP: '192.0.2.1' })),
    tracker('2', ['HK'], Metadata({ process: 'DIRECT', network: 'udp' })),
  ];
  const found = (keywords: string[], query: string) =>
    filterTrackerInfos(infos, keywords, query).map(({ id }) => id);
  expect(found(['DIRECT'], '')).toEqual(['1', '2']);
  expect(found(['DIRECT', 'Auto'], '')).toEqual(['1']);
  expect(found([], ' mail ')).toEqual(['1']);
  expect([found([], '192.0'), found([], ' 192.0')]).toEqual([['1'], []]);
  expect(found([], 'UDP')).toEqual(['2']);
});

test('apps are filtered and sorted: selected ones first, then by name or update time', () => {
  const app = (packageName: string, label: string, lastUpdateTime: number, more: Partial<Package> = {}) =>
    Package({ packageName, label, lastUpdateTime, system: false, internet: true, ...more });
  const packages = [
    app('a', 'alpha', 1),
    app('b', 'Zulu', 3),
    app('c', 'mike', 2),
    app('d', 'd', 9, { system: true }),
    app('e', 'e', 9, { internet: false }),
  ];
  const order = (props: Partial<AccessControlProps>) =>
    filterAndSortPackages(packages, { ...AccessControlProps(), ...props }, ['c'])
      .map(({ packageName }) => packageName)
      .join('');
  expect([order({}), order({ sort: 'name' }), order({ sort: 'time' })]).toEqual(['cab', 'cba', 'cba']);
  expect(order({ isFilterSystemApp: false, isFilterNonInternetApp: false })).toBe('cabde');
});
