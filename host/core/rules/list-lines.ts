/** Reads the lists in a provider's file. Those of rules come in portions, because a million lines take seconds. */
import { isIP } from 'node:net';
import { anyList } from '../../../values/profile-fields.ts';
import { json } from '../../../values/record.ts';
import { readDocument } from '../config.ts';

/** In characters; a few thousand lines. */
const portionLength = 100_000;

/** Throws if the file is no such list. */
export function* readLines(source: string, format: string, behavior: string): Generator<readonly string[]> {
  if (source.trim() === '') throw new Error('the list is empty');
  yield* format === 'text' ? readText(source, behavior) : readPayload(source);
}

/** Error pages are text, too, so at least half of the lines must look like rules. */
function* readText(source: string, behavior: string): Generator<string[]> {
  // Such as "Forbidden".
  if (/^\s*[A-Z][a-z]+\s*$/.test(source)) throw new Error('this is not a list, but a message');
  let [size, valid] = [0, 0];
  for (const portion of cut(source, '\n')) {
    const lines = portion.split('\n').filter((line) => /^\s*[^\s#/]/.test(line));
    size += lines.length;
    valid += lines.filter((line) => isRule(line.trim(), behavior)).length;
    yield lines;
  }
  if (valid < size / 2)
    throw new Error(`this is not a list of the type ${behavior}, but perhaps an error page`);
}

/** Names in a local network have no dot. */
const nameForm = /^([-\w*]+|[^\s"'(),/:;<=>[\\\]{}]*\.[^\s"'(),./:;<=>[\\\]{}]+)$/;
const ruleForm =
  /^(AND|DOMAIN|DSCP|DST|GEOIP|GEOSITE|IN|IP|NETWORK|NOT|OR|PROCESS|RULE-SET|SRC|SUB-RULE|UID|URL|USER)\b[-\w]*\s*,/i;

function isRule(line: string, behavior: string): boolean {
  if (behavior === 'ipcidr') return isIP(line.split(/[/,]/)[0]!) > 0;
  return (behavior === 'domain' ? nameForm : ruleForm).test(line);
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

/** Throws if the source has no such list. One without entries counts. */
export function readList(source: string, key: string): readonly unknown[] {
  try {
    const document = readDocument(source);
    if (key in document) return anyList(json).read(document[key] ?? []);
  } catch {
    // An error page, for example.
  }
  throw new Error(`no ${key} list`);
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
