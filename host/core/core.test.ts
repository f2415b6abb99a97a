import { once } from 'node:events';
import { readdir } from 'node:fs/promises';
import { request, type IncomingMessage } from 'node:http';
import { createServer } from 'node:net';
import { afterAll, beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest';
import { bridge } from '../../bridge/client.ts';
import {
  fetchBy,
  freePort,
  startHttpProxy,
  startSite,
  startSocks5,
  type TestServer,
} from '../../testing/servers.ts';
import { startTestCore, type TestCore } from '../../testing/test-core.ts';

let core: TestCore;
let site: TestServer;
let socks: TestServer;
let http: TestServer;
let secure: TestServer;
const password = '12345678901234567890';

beforeAll(async () => {
  [core, site, socks, http, secure] = await Promise.all([
    startTestCore(),
    startSite((incoming, response) => {
      if (incoming.url === '/endless') response.write('begin');
      else response.end(`${incoming.method} ${incoming.headers.host}`);
    }),
    startSocks5(),
    startHttpProxy(`user:${password}`),
    startHttpProxy(`user:${password}`, true),
  ]);
  await core.init();
  await core.call('startListener');
});
afterAll(async () => {
  for (const server of [site, socks, http, secure]) server.stop();
  await core.stop();
});

/** The upstream proxies, plus one of an unsupported type. */
const proxies = () => `
base: &login { type: http, server: 127.0.0.1, username: user, password: ${password} }
proxies:
  - { name: S, type: socks5, server: 127.0.0.1, port: ${socks.port} }
  - { <<: *login, name: H, port: ${http.port} }
  - { <<: *login, name: T, port: ${secure.port}, tls: true, skip-cert-verify: true }
  - { <<: *login, name: Unproven, port: ${secure.port}, tls: true }
  - { name: V, type: vmess, server: 127.0.0.1, port: ${site.port}, uuid: x }
`;
const open = async () =>
  ((await core.callJson('getConnections')) as { connections: { id: string }[] }).connections;
const requests = () => core.events('request') as { metadata: { host: string } }[];
/** Polls, because events arrive independently of the responses that tests await. */
const requestTo = (host: string) =>
  vi.waitFor(() => requests().find(({ metadata }) => metadata.host === host) ?? expect.fail('no request'));

describe('routing by rule', () => {
  beforeAll(async () => {
    const problem = await core.setUp(`${proxies()}
proxy-groups:
  - { name: G, type: select, proxies: [H, S] }
hosts: { direct.test: 127.0.0.1, no-address.test: [] }
rules:
  - DOMAIN-SUFFIX,socks.test,S
  - DOMAIN,http.test,G
  - DOMAIN,secure.test,T
  - DOMAIN,vmess.test,V
  - DOMAIN,direct.test,DIRECT
  - DOMAIN,no-address.test,DIRECT
  - DOMAIN,rejected.test,REJECT
`);
    expect(problem).toBe('');
  });

  test.each([
    ['www.socks.test', 'DOMAIN-SUFFIX', 'socks.test', ['S']],
    ['http.test', 'DOMAIN', 'http.test', ['G', 'H']],
    ['secure.test', 'DOMAIN', 'secure.test', ['T']],
    ['direct.test', 'DOMAIN', 'direct.test', ['DIRECT']],
  ])('%s', async (name, rule, rulePayload, chains) => {
    const url = `http://${name}:${site.port}/`;
    for (const protocol of ['http', 'socks5'] as const)
      expect(await fetchBy(protocol, core.port, url)).toBe(`200 GET ${name}:${site.port}`);
    expect(await requestTo(name)).toMatchObject({ rule, rulePayload, chains, metadata: { network: 'tcp' } });
    expect(socks.hosts.includes(name)).toBe(chains.includes('S'));
    expect(http.hosts.includes(name)).toBe(chains.includes('H'));
  });

  test.each(['vmess.test', 'rejected.test', 'no-rule.test', 'no-address.test'])(
    '%s is rejected and never reaches the site',
    async (name) => {
      for (const protocol of ['http', 'socks5'] as const)
        await expect(fetchBy(protocol, core.port, `http://${name}:${site.port}/`)).rejects.toThrow();
      expect(await requestTo(name)).toMatchObject({ upload: 0, download: 0 });
      expect(site.hosts).not.toContain(`${name}:${site.port}`);
    },
  );

  test('plain requests on one keep-alive connection are routed separately', async () => {
    const send = async (name: string, body: string) => {
      const outgoing = request({
        port: core.port,
        method: 'POST',
        path: `http://${name}:${site.port}/?a b`.replace(' ', '%20'),
        headers: { Host: `${name}:${site.port}` },
      });
      outgoing.end(body);
      const [response] = (await once(outgoing, 'response')) as [IncomingMessage];
      return (await response.toArray()).join('');
    };
    expect(await send('direct.test', 'x')).toBe(`POST direct.test:${site.port}`);
    expect(await send('www.socks.test', 'x')).toBe(`POST www.socks.test:${site.port}`);
  });

  test('plain requests carry long headers both ways, but no proxy login and none that Connection names', async () => {
    const cookie = 'c'.repeat(20_000);
    const headers = {
      Connection: 'X-Hop, Content-Length',
      'X-Hop': '1',
      Cookie: cookie,
      'Content-Length': 2,
    };
    let received = {};
    const echo = await startSite((incoming, outgoing) => {
      received = incoming.headers;
      incoming.pipe(outgoing.writeHead(200, headers));
    });
    onTestFinished(() => echo.stop());
    const path = `http://direct.test:${echo.port}/`;
    const sent = request({
      port: core.port,
      method: 'POST',
      path,
      headers: { ...headers, 'Proxy-Authorization': 'Basic YTpi' },
      maxHeaderSize: 64 * 1024,
    }).end('hi');
    const [response] = (await once(sent, 'response')) as [IncomingMessage];
    expect((await response.toArray()).join('')).toBe('hi');
    for (const each of [received, response.headers]) {
      expect(each).toMatchObject({ cookie, 'content-length': '2' });
      expect(each).not.toHaveProperty('x-hop');
    }
    expect(received).not.toHaveProperty('proxy-authorization');
  });

  test.each([
    ['HTTP/1.1 200 O\x01K\r\nContent-Length: 0\r\n\r\n', '502 The server sent an invalid response\n'],
    ['HTTP/1.1 000 OK\r\nContent-Length: 0\r\n\r\n', '502 The server sent an invalid response\n'],
    ['HTTP/1.1 101 Odd\r\nConnection: upgrade\r\nUpgrade: x\r\n\r\n', '502 The server sent no response\n'],
    ['HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nok, and more', '200 ok'],
    ['HTTP/1.1 204 No Content\r\nTrailer: X-Sum\r\n\r\n', '204 '],
  ])('a plain request to a server that sends %j', async (sent, received) => {
    const server = createServer((socket) => {
      socket.on('error', () => {}).once('data', () => socket.end(sent));
    }).listen(0, '127.0.0.1');
    onTestFinished(() => void server.close());
    await once(server, 'listening');
    const { port } = server.address() as { port: number };
    const outgoing = request({ port: core.port, path: `http://direct.test:${port}/` }).end();
    const [response] = (await once(outgoing, 'response')) as [IncomingMessage];
    expect(`${response.statusCode} ${(await response.toArray()).join('')}`).toBe(received);
  });

  test('an open connection is listed with its bytes, and ends when it is closed by its id', async () => {
    const ended = fetchBy('http', core.port, `http://direct.test:${site.port}/endless`);
    ended.catch(() => {});
    await vi.waitFor(async () => expect((await open())[0]).toMatchObject({ download: expect.any(Number) }));
    const [connection] = await open();
    expect(await core.call('closeConnection', connection!.id)).toBe(true);
    await expect(ended).rejects.toThrow();
    expect(await core.call('closeConnection', connection!.id)).toBe(false);
    expect(await open()).toEqual([]);
  });

  test('bytes are counted, with and without direct connections', async () => {
    await core.call('resetTraffic');
    await fetchBy('http', core.port, `http://direct.test:${site.port}/`);
    expect(await core.callJson('getTotalTraffic', true)).toEqual({ up: 0, down: 0 });
    const { up, down } = (await core.callJson('getTotalTraffic', false)) as { up: number; down: number };
    expect([up > 50, down > 50]).toEqual([true, true]);
  });
});

test('working proxies report a delay; an unsupported proxy is listed but fails the test', async () => {
  await core.setUp(`${proxies()}\nrules: []`);
  const url = `http://a.test:${site.port}/`;
  const test = (name: string) =>
    core.callJson('asyncTestDelay', { 'proxy-name': name, timeout: 60_000, 'test-url': url });
  expect(await core.call('getProxies')).toMatchObject({ proxies: { V: { name: 'V', type: 'Vmess' } } });
  expect(await test('V')).toEqual({ name: 'V', url, value: -1 });
  for (const name of ['H', 'T']) expect(((await test(name)) as { value: number }).value).toBeGreaterThan(0);
  expect(await test('Unproven')).toMatchObject({ value: -1 });
  expect(core.events('delay')).toContainEqual({ name: 'V', url, value: -1 });
});

test('a delay is measured even if the server closes the connection after each response', async () => {
  const server = await startSite((_request, response) => response.setHeader('Connection', 'close').end());
  onTestFinished(() => server.stop());
  await core.setUp(`unified-delay: true\n${proxies()}`);
  const url = `http://closing.test:${server.port}/`;
  const tests = ['S', 'H', 'T'].map((name) =>
    core.callJson('asyncTestDelay', { 'proxy-name': name, timeout: 5000, 'test-url': url }),
  );
  for (const { value } of (await Promise.all(tests)) as { value: number }[]) expect(value).toBeGreaterThan(0);
});

test('a group selects by delay until the user pins a member, and "now" is what traffic uses', async () => {
  await core.setUp(`${proxies()}
proxy-groups:
  - { name: Auto, type: url-test, proxies: [V, S], url: 'http://auto.test:${site.port}/', interval: 9999999 }
rules: ['MATCH,Auto']
`);
  const now = async () =>
    ((await core.call('getProxies')) as { proxies: Record<string, { now: string }> }).proxies.Auto?.now;
  const pin = (name: string) => core.call('changeProxy', { 'group-name': 'Auto', 'proxy-name': name });
  await vi.waitFor(async () => expect(await now()).toBe('S'));
  expect(await pin('V')).toBe('');
  expect(await now()).toBe('V');
  await expect(fetchBy('http', core.port, `http://pinned.test:${site.port}/`)).rejects.toThrow();
  expect(await pin('')).toBe('');
  expect(await now()).toBe('S');
  expect(await fetchBy('http', core.port, `http://free.test:${site.port}/`)).toContain('200');
  expect(await requestTo('free.test')).toMatchObject({ chains: ['Auto', 'S'] });
  expect(await pin('Nope')).toBe('proxy group "Auto": "Nope" not found');
  // Too long an interval must not make the timer run without a pause.
  const tests = core.events('delay') as { name: string; url: string }[];
  expect(tests.filter(({ name, url }) => name === 'S' && url.includes('auto.test'))).toHaveLength(1);
});

test('a selection during a set-up outlasts it', async () => {
  const config = `${proxies()}
proxy-groups: [{ name: G, type: select, proxies: [V, S] }]
rules: ['MATCH,G']
`;
  await core.setUp(config);
  const pick = { 'group-name': 'G', 'proxy-name': 'S' };
  const results = [core.call('setupConfig', {}), core.call('changeProxy', pick)];
  expect(await Promise.all(results)).toEqual(['', '']);
  expect(await core.call('getProxies')).toMatchObject({ proxies: { G: { now: 'S' } } });
});

test('a delay test of a load-balance group counts for the member that it used', async () => {
  const url = `http://odd.test:${site.port}/`;
  await core.setUp(`${proxies()}
proxy-groups:
  - { name: L, type: load-balance, proxies: [V, S], url: '${url}' }
rules: ['MATCH,L']
`);
  const test = { 'proxy-name': 'L', timeout: 60_000, 'test-url': url };
  expect(((await core.callJson('asyncTestDelay', test)) as { value: number }).value).toBeGreaterThan(0);
  expect(await fetchBy('http', core.port, url)).toContain('200');
});

test('a provider is loaded, updated and side-loaded; invalid content changes nothing', async () => {
  let nodes = ['P1'];
  const server = await startSite((_request, response) => {
    response.setHeader('subscription-userinfo', 'upload=1; download=2; total=3; expire=4');
    response.end(`proxies: [${nodes.map((name) => `{ name: ${name}, type: ss }`).join()}]`);
  });
  await core.setUp(`
proxy-providers:
  sub: { type: http, url: 'http://me:secret@127.0.0.1:${server.port}/?token=secret', path: ./providers/sub }
proxy-groups:
  - { name: G, type: select, use: [sub], exclude-filter: '(?i)^hidden' }
rules: ['MATCH,G']
`);
  const members = async () =>
    ((await core.call('getProxies')) as { proxies: Record<string, { all: string[] }> }).proxies.G?.all;
  await vi.waitFor(() => expect(core.events('loaded')).toEqual(['sub']));
  expect(await members()).toEqual(['P1']);
  nodes = ['G', 'P1', 'P2', 'Hidden'];
  expect(await core.call('updateExternalProvider', 'sub')).toBe('');
  expect(await members()).toEqual(['P1', 'P2']);
  expect(await core.callJson('getExternalProvider', 'sub')).toMatchObject({
    type: 'Proxy',
    count: 4,
    'vehicle-type': 'HTTP',
    'subscription-info': { Upload: 1, Download: 2, Total: 3, Expire: 4 },
  });
  expect(await core.call('sideLoadExternalProvider', { providerName: 'sub', data: '<html>' })).toBe(
    'no proxies list',
  );
  server.stop();
  expect(await core.call('updateExternalProvider', 'sub')).toBe('127.0.0.1 cannot be reached (ECONNREFUSED)');
  expect(await members()).toEqual(['P1', 'P2']);
});

test('an automatic group tests the proxies of a provider as soon as they load', async () => {
  const server = await startSite((_request, response) => response.end(proxies()));
  await core.setUp(`
proxy-providers:
  late: { type: http, url: 'http://127.0.0.1:${server.port}/' }
proxy-groups:
  - { name: G, type: fallback, use: [late], filter: '^(Unproven|T)$', url: 'http://late.test:${site.port}/' }
`);
  const tested = { name: 'T', url: `http://late.test:${site.port}/`, value: expect.any(Number) };
  await vi.waitFor(() => expect(core.events('delay')).toContainEqual(tested));
  server.stop();
});

test('geo data updates are validated, and nothing outside the home folder is touched', async () => {
  const url = `'http://127.0.0.1:${site.port}/'`;
  await core.setUp(`geox-url: { mmdb: ${url}, geosite: ${url} }`);
  const update = (type: string, name: string) =>
    core.call('updateGeoData', { 'geo-type': type, 'geo-name': name });
  expect(await update('MMDB', 'GEOIP.metadb')).toBe('not a country database');
  expect(await update('ASN', 'ASN.mmdb')).toBe('the configuration has no URL for ASN');
  expect(await update('GEOSITE', '../phone.json')).toMatch('is not inside the home folder');
  expect(await update('GEOSITE', 'GEOSITE.dat')).toBe('');
  expect(await readdir(core.host.facts.home)).toEqual(['GEOSITE.dat', 'config.yaml', 'providers']);

  expect(await core.call('deleteFile', '../phone.json')).toMatch('is not inside the home folder');
  expect(await core.call('deleteFile', `${core.host.facts.home}/providers`)).toBe('');
  expect(await core.call('deleteFile', `${core.host.facts.home}/providers/sub`)).toBe('');
  expect(await readdir(core.host.facts.home)).toEqual(['GEOSITE.dat', 'config.yaml']);
});

test('a port in use is reported and leaves the configuration unchanged', async () => {
  await core.setUp('rules: ["MATCH,DIRECT"]');
  const port = await freePort();
  const other = createServer().listen(port, '127.0.0.1');
  await once(other, 'listening');
  expect(await core.call('updateConfig', { 'mixed-port': port })).toBe(`port ${port}: already in use`);
  expect(await core.setUp(`socks-port: ${port}\nrules: ["MATCH,REJECT"]`)).toBe(
    `port ${port}: already in use`,
  );
  expect(await fetchBy('http', core.port, `http://127.0.0.1:${site.port}/`)).toContain('200');
  other.close();
  await once(other, 'close');
  expect(await core.call('updateConfig', { 'mixed-port': port, mode: 'global' })).toBe('');
  expect(await fetchBy('http', port, `http://127.0.0.1:${site.port}/`)).toContain('200');
  await expect(fetchBy('http', core.port, `http://127.0.0.1:${site.port}/`)).rejects.toThrow();
});

// Only Linux has loopback addresses other than 127.0.0.1 by default.
test.skipIf(process.platform !== 'linux')(
  'the port listens on other interfaces only with allow-lan, and stays open if they cannot be opened',
  async () => {
    const ask = (address = '127.0.0.2') =>
      fetchBy('http', core.port, `http://127.0.0.1:${site.port}/`, address);
    await core.setUp('rules: ["MATCH,DIRECT"]');
    await expect(ask()).rejects.toThrow();
    const other = createServer().listen(core.port, '127.0.0.2');
    await once(other, 'listening');
    const inUse = `port ${core.port}: already in use`;
    expect(await core.call('updateConfig', { 'allow-lan': true })).toBe(inUse);
    expect(await ask('127.0.0.1')).toContain('200');
    other.close();
    await once(other, 'close');
    expect(await core.call('updateConfig', { 'allow-lan': true })).toBe('');
    expect(await ask()).toContain('200');
  },
);

test('the external controller reports an error when it is turned on, but not on later changes', async () => {
  await core.setUp('rules: []');
  const changes = { 'external-controller': '127.0.0.1:9090' };
  expect(await core.call('updateConfig', changes)).toBe('The external controller is not part of this core');
  expect(await core.call('updateConfig', { ...changes, mode: 'direct' })).toBe('');
});

test('a rule whose target is missing is skipped and reported, even at log level silent', async () => {
  await bridge.call('file.write', 'config.yaml', 'log-level: silent\nrules: ["DOMAIN,a.test,Nope"]');
  expect(await core.call('setupConfig', {})).toBe('');
  const Payload = 'Left out: rule "DOMAIN,a.test,Nope": "Nope" not found';
  expect(core.events('log')).toContainEqual({ LogLevel: 'error', Payload });
});

test('a profile that JSON cannot represent is rejected without crashing the core', async () => {
  await bridge.call('file.write', 'odd.yaml', 'odd: { $kind: Nothing }');
  expect(await core.call('getConfig', 'odd.yaml')).toBe('this configuration cannot be handed over');
  await bridge.call('file.write', 'odd.yaml', 'endless: &list [*list]');
  expect(await core.call('getConfig', 'odd.yaml')).toEqual(expect.any(String));
  expect(await core.call('getIsInit')).toBe(true);
});

test('a malformed action is rejected without crashing the core', async () => {
  for (const action of ['{', 'null', '{"method":5}'])
    await expect(core.service('invokeAction', action)).rejects.toMatchObject({ code: 'bad-argument' });
  expect(await core.call('getIsInit')).toBe(true);
});

test('after a crash the host keeps running, pending calls settle, and the core can restart', async () => {
  await core.service('start');
  await core.call('startLog');
  const waiting = core.call('asyncTestDelay', {
    'proxy-name': 'DIRECT',
    timeout: 10_000,
    'test-url': `http://127.0.0.1:${site.port}/`.replace('http', 'https'),
  });
  expect(await core.call('crash')).toBe(true);
  await vi.waitFor(() => expect(core.events('crash')).toEqual(['The core was asked to crash']));
  await waiting;
  expect(await core.call('getIsInit')).toBeNull();
  expect(await core.service('getRunTime')).toBeGreaterThan(Date.now() - 60_000);

  await core.service('shutdown');
  expect(await core.service('getRunTime')).toBe(0);
  expect(await core.service('init')).toBe('');
  expect(await core.call('getIsInit')).toBe(false);
  await core.init();
  await core.write('rules: ["MATCH,DIRECT"]');
  const results = [core.call('setupConfig', {}), core.call('startListener')];
  expect(await Promise.all(results)).toEqual(['', true]);
  expect(await fetchBy('http', core.port, `http://127.0.0.1:${site.port}/`)).toContain('200');
  // The app asks for the log only once.
  const line = { LogLevel: 'info', Payload: `127.0.0.1:${site.port} MATCH via DIRECT` };
  await vi.waitFor(() => expect(core.events('log')).toContainEqual(line));
});

test('a stop overrides a pending start', async () => {
  await core.call('stopListener');
  // Large enough that the setup is still in flight when the other calls arrive.
  await core.write(`rules:\n${'  - DOMAIN,a.test,DIRECT\n'.repeat(30_000)}`);
  const results = ['setupConfig', 'startListener', 'stopListener'].map((method) => core.call(method, {}));
  expect(await Promise.all(results)).toEqual(['', false, true]);
  await expect(fetchBy('http', core.port, `http://127.0.0.1:${site.port}/`)).rejects.toThrow();
});
