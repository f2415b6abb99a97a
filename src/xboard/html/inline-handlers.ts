/** Reads the two inline handlers that tutorials may use, `copy('text')` and `jump(id)`, without running them. */

const call = (name: string, argument: string) =>
  new RegExp(String.raw`^(?:return\s+)?${name}\s*\(\s*(${argument})\s*\)\s*;?$`, 'i');

const copyCall = call('copy', String.raw`"(?:[^"\\]|\\[^])*"|'(?:[^'\\]|\\[^])*'`);
const jumpCall = call('jump', String.raw`\d+`);

export function copiedText(handler: string): string | null {
  const literal = copyCall.exec(handler.trim())?.[1];
  return (literal && unescapeJsString(literal)) || null;
}

export function jumpTarget(handler: string): bigint | null {
  return BigInt(jumpCall.exec(handler.trim())?.[1] ?? 0) || null;
}

const escapes: Readonly<Record<string, string>> = {
  n: '\n',
  r: '\r',
  t: '\t',
  b: '\b',
  f: '\f',
  v: '\v',
  0: '\0',
  // Line continuations.
  '\n': '',
  '\r': '',
};

/** Null if a \x or \u escape lacks its digits. */
function unescapeJsString(literal: string): string | null {
  let isValid = true;
  const text = literal.slice(1, -1).replace(/\\(x[\da-fA-F]{2}|u[\da-fA-F]{4}|[^])/g, (_, code: string) => {
    if (code.length > 1) return String.fromCharCode(parseInt(code.slice(1), 16));
    if (code === 'x' || code === 'u') isValid = false;
    return escapes[code] ?? code;
  });
  return isValid ? text : null;
}

/** The sanitizer removes attributes that contain the end of a comment or of an element. */
export const toCopyAttribute = (text: string): string => text.replace(/[<>%]/g, encodeURIComponent);
export const fromCopyAttribute = (value: string): string => value.replace(/%(3C|3E|25)/g, decodeURIComponent);
