/**
 * Most YAML parsers ignore the indentation of what is in brackets, so profiles often have the closing one in its key's
 * column. Ours rejects that.
 */

const quoted = String.raw`"[^"\\]*(?:\\[^][^"\\]*)*"|'[^']*'`;
/** Its lines start with the indentation of the first one, or are blank. */
const blockScalar = String.raw`[|>][-+\d]*[ \t]*(?:#.*)?\r?\n(?:[ \t]*\r?\n)*( +)\S.*(?:\r?\n(?:\1.*|[ \t]*$))*`;

/** Quotes and brackets count only at the start of a token. Otherwise they belong to plain text. */
const tokens = {
  outside: new RegExp(
    String.raw`\s+|#.*|${quoted}|${blockScalar}|[&!]\S*|[-?:](?=\s)|[[{]|(?:(?!:\s|\s#).)+|[^]`,
    'my',
  ),
  inside: new RegExp(String.raw`\s+|#.*|${quoted}|[[\]{},:]|(?:(?!:\s|\s#)[^[\]{},\r\n])+|[^]`, 'y'),
};

/** Wider than the column of any key. */
const indentation = ' '.repeat(40);

/** Indents all lines that begin within brackets. The values stay the same, because line breaks in them are folded. */
export function indentBrackets(source: string): string {
  let result = '';
  let depth = 0;
  for (let at = 0; at < source.length;) {
    const pattern = depth > 0 ? tokens.inside : tokens.outside;
    pattern.lastIndex = at;
    const [token] = pattern.exec(source)!;
    at += token.length;
    if (token === '[' || token === '{') depth++;
    else if (token === ']' || token === '}') depth = Math.max(depth - 1, 0);
    result += depth > 0 ? token.replaceAll(/\n(?![\r\n])/g, `\n${indentation}`) : token;
  }
  return result;
}
