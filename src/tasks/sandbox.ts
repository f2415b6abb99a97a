/** Runs a user's script in an engine of its own: it sees nothing of the app, and ends after fixed time and memory. */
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
const leastMemory = 16 * 1024 * 1024;
const mostMemory = 256 * 1024 * 1024;

/** Long whole numbers enter and leave the script as its own BigInts, so that none loses a digit. */
const mark = `int${Math.random()}:`;
const marked = new RegExp(`"${mark}(-?\\d+)"`, 'g');
const markLong = (_key: string, value: unknown) => (typeof value === 'bigint' ? mark + value : value);

export type Configuration = Record<string, unknown>;

/** The script declares `main`, which takes the configuration and answers the changed one. */
export async function runScript(
  script: string,
  config: Configuration,
  limit = scriptTimeLimit,
): Promise<Configuration> {
  const input = JSON.stringify({ ...config, 'proxy-providers': config['proxy-providers'] ?? {} }, markLong);
  const call = `main(${input.replace(marked, '$1n')})`;
  const source = `      ${script}\n      JSON.stringify(${call}, ${markLongInScript})\n    `;
  const engine = await newEngine();
  const runtime = engine.newRuntime();
  runtime.setMaxStackSize(1024 * 1024);
  const end = Date.now() + limit;
  let isOver = false;
  runtime.setInterruptHandler(() => (isOver ||= Date.now() > end));
  const context = runtime.newContext();
  // Nothing is freed by hand: the engine's memory belongs to this run alone.
  const result = evaluate(context, source);
  if (result.error) {
    if (isOver) throw scriptTimeout(limit);
    throw new Error(errorText(context.dump(result.error)));
  }
  const output = context.dump(result.value) as unknown;
  const changed = typeof output === 'string' ? parseJson(output.replace(marked, '$1')) : null;
  if (typeof changed !== 'object' || changed === null || Array.isArray(changed))
    throw new Error('The function main must return the configuration as an object');
  return changed as Configuration;
}

const markLongInScript = `(key, value) => typeof value === 'bigint' ? '${mark}' + value : value`;

function evaluate(context: QuickJSContext, source: string) {
  try {
    return context.evalCode(source);
  } catch (error) {
    // Endless recursion can exhaust the stack around the engine before the engine sees it.
    throw new Error(`InternalError: ${(error as Error).message}`, { cause: error });
  }
}

/** The engine's own memory limit does nothing in its published builds, so the memory itself has a maximum. */
function newEngine(): Promise<QuickJSWASMModule> {
  const wasmMemory = new WebAssembly.Memory({
    initial: leastMemory / pageSize,
    maximum: mostMemory / pageSize,
  });
  return newQuickJSWASMModuleFromVariant(newVariant(variant, { wasmMemory }));
}

function errorText(error: unknown): string {
  if (typeof error !== 'object' || error === null) return String(error);
  const { name, message } = error as { name?: string; message?: string };
  return name ? `${name}: ${message}` : JSON.stringify(error);
}
