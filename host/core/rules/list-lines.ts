/** Reads the lists in a provider's file. Those of rules come in portions, because a million lines take seconds. */
import { readDocument } from '../config.ts';

/** In characters; a few thousand lines. */
const portionLength = 100_000;

/** Throws if the file has another format. */
export function* readLines(source: string, format: string): Generator<readonly string[]> {
  if (source.trim() === '') throw new Error('the list is empty');
  yield* format === 'text' ? readText(source) : readPayload(source);
}

function* readText(source: string): Generator<string[]> {
  for (const portion of cut(source, '\n'))
    yield portion.split('\n').filter((line) => /^\s*[^\s#/]/.test(line));
}

/** A list in YAML can be cut before each of its items. The next key ends it. */
function* readPayload(source: string): Generator<string[]> {
  const list = source.slice(Math.max(source.search(/^payload:/m), 0));
  const [indentation = ''] = /^ *(?=- )/m.exec(list) ?? [];
  const length = list.search(/\n[^\s#-]/);
  const end = length < 0 ? source.length : source.length - list.length + length;
  let key = '';
  for (const portion of cut(source, `\n${indentation}- `, end)) {
    yield readList(key + portion, 'payload').map(String);
    key = 'payload:\n';
  }
}

/** Throws if the source has no such list. */
export function readList(source: string, key: string): unknown[] {
  let items: unknown;
  try {
    items = readDocument(source)[key];
  } catch {
    // An error page, for example.
  }
  if (!Array.isArray(items)) throw new Error(`no ${key} list`);
  return items;
}

/** Cuts a text before separators, but not after `end`. */
function* cut(text: string, separator: string, end = text.length): Generator<string> {
  for (let start = 0; start < text.length;) {
    const next = text.indexOf(separator, start + portionLength);
    const stop = next < 0 || next >= end ? text.length : next + 1;
    yield text.slice(start, stop);
    start = stop;
  }
}
