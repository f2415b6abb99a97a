/** The proxy core of a real host, driven directly over its channel, without the app. */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { bridge } from '../bridge/client.ts';
import { parseJson, writeJson } from '../values/exact-json.ts';
import { freePort } from './servers.ts';
import { connectHost, type TestHost } from './start-host.ts';

const channel = 'com.tarnwell.brask/service';

export interface TestCore {
  host: TestHost;
  port: number;
  /** The events of this type that the core has emitted. */
  events(type: string): unknown[];
  service(method: string, argument?: unknown): Promise<unknown>;
  /** Sends an action and returns the response's data. Objects are sent as JSON strings. */
  call(method: string, data?: unknown): Promise<unknown>;
  /** Like `call`, but parses the data as JSON. */
  callJson(method: string, data?: unknown): Promise<unknown>;
  init(): Promise<void>;
  /** Writes config.yaml. */
  write(config: string): Promise<void>;
  /** Applies this configuration. Returns the core's error message, or an empty string. */
  setUp(config: string): Promise<unknown>;
  stop(): Promise<void>;
}

export async function startTestCore(): Promise<TestCore> {
  const host = await connectHost();
  const port = await freePort();
  const events: { type: string; data: unknown }[] = [];
  bridge.on('channel.event', ({ method, argument }) => {
    if (method === 'crash') events.push({ type: 'crash', data: argument });
    else events.push((JSON.parse(argument as string) as { data: (typeof events)[0] }).data);
  });
  const core: TestCore = {
    host,
    port,
    events: (type) => events.filter((event) => event.type === type).map(({ data }) => data),
    service: (method, argument = null) => bridge.invoke(channel, method, argument),
    async call(method, data = null) {
      const sent = typeof data === 'object' && data !== null ? writeJson(data) : data;
      const response = await core.service('invokeAction', writeJson({ method, data: sent, id: method }));
      return response === null ? null : (parseJson(response as string) as { data: unknown }).data;
    },
    callJson: async (method, data) => parseJson((await core.call(method, data)) as string),
    async init() {
      await core.service('init');
      await core.call('initBrask', { 'home-dir': host.facts.home, version: 34 });
    },
    write: (config) =>
      writeFile(join(host.facts.home, 'config.yaml'), `mixed-port: ${port}\nlog-level: info\n${config}`),
    async setUp(config) {
      await core.write(config);
      return core.call('setupConfig', {});
    },
    stop: () => host.stop(),
  };
  return core;
}
