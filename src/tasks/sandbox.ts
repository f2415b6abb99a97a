/** Runs a user's script in an isolated engine, with no access to the app and with time and memory limits. */
import variant from '@jitl/quickjs-wasmfile-release-sync';
import {
  newQuickJSWASMModuleFromVariant,
  newVariant,
  type QuickJSContext,
  type QuickJSWASMModule,
} from 'quickjs-emscripten-core';
import { parseJson } from '../../values/exact-json.ts';
import { scriptTimeLimit, scriptTimeout } from './script-limit.ts';

const pageSize = 64 * 1024;
const minMemory = 16 * 1024 * 1024;
const maxMemory = 256 * 1024 * 1024;

/** Large integers are BigInts in the script, so they keep their precision. In JSON they are marked strings. */
const mark = `int${Math.random()}:`;
const marked = new RegExp(`"${mark}(-?\\d+)"`, 'g');
const markLong = (_key: string, value: unknown) => (typeof value === 'bigint' ? mark + value : value);

/** Scripts copy the configuration with JSON, which does not know BigInts. */
const longsInJson = `
  BigInt.prototype.toJSON = function () { return '${mark}' + this; };
  JSON.parse = ((parse) => (text, change) => {
    if (!String(text).includes('${mark}')) return parse(text, change);
    return parse(text, function (key, value) {
      const isLong = typeof value === 'string' && value.startsWith('${mark}');
      const read = isLong ? BigInt(value.slice(${mark.length})) : value;
      return change ? change.call(this, key, read) : read;
    });
  })(JSON.parse);`;

export type Configuration = Record<string, unknown>;

/** The script declares `main`, which takes the configuration and returns the changed one. */
export async function runScript(
  script: string,
  config: Configuration,
  limit = scriptTimeLimit,
): Promise<Configuration> {
  const input = JSON.stringify({ ...config, 'proxy-providers': config['proxy-providers'] ?? {} }, markLong);
  const call = `main(${input.replace(marked, '$1n')})`;
  const source = `      ${script}\n      JSON.stringify(${call}, ${toJsonInScript})\n    `;
  const engine = await newEngine();
  const runtime = engine.newRuntime();
  runtime.setMaxStackSize(1024 * 1024);
  const end = Date.now() + limit;
  let isTimedOut = false;
  runtime.setInterruptHandler(() => (isTimedOut ||= Date.now() > end));
  const context = runtime.newContext();
  // Nothing is freed manually: the engine and its memory are discarded after this run.
  context.evalCode(longsInJson);
  const result = evaluate(context, source);
  if (result.error) {
    if (isTimedOut) throw scriptTimeout(limit);
    throw new Error(errorText(context.dump(result.error)));
  }
  const output = context.dump(result.value) as unknown;
  const changed = typeof output === 'string' ? parseJson(output.replace(marked, '$1')) : null;
  if (typeof changed !== 'object' || changed === null || Array.isArray(changed))
    throw new Error('The function main must return the configuration as an object');
  return changed as Configuration;
}

/** Drops promises: JSON would turn them into empty objects, so an async `main` would clear the configuration. */
const toJsonInScript = '(key, value) => (value instanceof Promise ? undefined : value)';

function evaluate(context: QuickJSContext, source: string) {
  try {
    return context.evalCode(source);
  } catch (error) {
    // Infinite recursion can overflow the outer JavaScript stack before the engine detects it.
    throw new Error(`InternalError: ${(error as Error).message}`, { cause: error });
  }
}

/** The engine's own memory limit has no effect in its published builds, so cap the WebAssembly memory instead. */
function newEngine(): Promise<QuickJSWASMModule> {
  const wasmMemory = new WebAssembly.Memory({
    initial: minMemory / pageSize,
    maximum: maxMemory / pageSize,
  });
  return newQuickJSWASMModuleFromVariant(newVariant(variant, { wasmMemory }));
}

function errorText(error: unknown): string {
  if (typeof error !== 'object' || error === null) return String(error);
  const { name, message } = error as { name?: string; message?: string };
  return name ? `${name}: ${message}` : JSON.stringify(error);
}
