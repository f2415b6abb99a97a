/*
 * Runs user scripts in the real engine and compares what comes back with the configuration that
 * went in. The cases cover the ways a run can end: a changed object, a copy made through JSON, or
 * a rejected promise whose message names the cause.
 */
import { expect, test } from 'vitest';
import { runScript } from './sandbox.ts';

test('a script changes the configuration, and 64-bit integers keep their precision', async () => {
  // As a Number, 300000000000000001 would round to 300000000000000000, so this password reveals
  // any detour through floating point.
  const config = { proxies: [{ name: 'A', password: 300000000000000001n }], mode: 'rule' };
  const script = `function main(config) {
    config.proxies[0].name += '!';
    config.providers = Object.keys(config['proxy-providers']);
    return config;
  }`;
  // The input has no `proxy-providers`; `runScript` adds an empty object, so `Object.keys` in the
  // script returns an empty list instead of throwing.
  expect(await runScript(script, config)).toEqual({
    proxies: [{ name: 'A!', password: 300000000000000001n }],
    mode: 'rule',
    'proxy-providers': {},
    providers: [],
  });
});

test.each([
  'JSON.parse(JSON.stringify(config))',
  'JSON.parse(JSON.stringify(config), (key, value) => value)',
])('%s is a copy, also of 64-bit integers', async (copy) => {
  // The minus sign must survive the marked string too, and 1.5 must stay an ordinary number.
  // `proxy-providers` is present so that the result can equal the input.
  const config = { 'proxy-providers': {}, proxies: [{ password: -300000000000000001n, port: 1.5 }] };
  const script = `const main = (config) => {
      const copy = ${copy};
      if (copy.proxies[0].password !== config.proxies[0].password) throw new Error('another value');
      return copy;
    }`;
  expect(await runScript(script, config)).toEqual(config);
});

test.each([
  ['throws', 'function main() { throw new Error("no such node") }', 'Error: no such node'],
  ['has no main', 'const a = 1', "ReferenceError: 'main' is not defined"],
  ['returns a non-object', 'function main() { return 5 }', 'must return'],
  ['returns a promise', 'async function main(config) { return config }', 'must return'],
  ['never ends', 'function main() { for (;;); }', 'still running after 0.2 seconds'],
  ['recurses forever', 'function main(c) { return main(c) }', 'InternalError'],
  [
    'runs out of memory',
    'function main() { const a = []; for (;;) a.push("x".repeat(1e6) + a.length) }',
    'InternalError: out of memory',
  ],
  ['uses browser globals', 'function main() { return fetch("/") }', "ReferenceError: 'fetch' is not defined"],
])('a script that %s fails', async (what, script, message) => {
  // Only the endless loop gets 200 ms, hence "0.2 seconds" in its message. The others get 100
  // seconds, so that they fail for their own reason and not at the time limit. `toThrow` accepts a
  // part of the message.
  await expect(runScript(script, {}, what === 'never ends' ? 200 : 100_000)).rejects.toThrow(message);
});
