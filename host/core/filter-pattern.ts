/** Compiles the filters of proxy groups, which are written for an engine that knows "(?i)". */

export function filterPattern(filter: string): RegExp {
  const source = filter.includes('(?i)') ? withBothCases(filter) : filter;
  try {
    // Unicode mode is needed for flag emoji and other astral characters, but rejects unnecessary escapes.
    return new RegExp(source, 'u');
  } catch {
    return new RegExp(source);
  }
}

/** An escape, the name of a capture, a set of characters, "(?i)", a bracket or a letter. */
const parts = /\\(?:[pPku][{<][^}>]*[}>]|u.{4}|x..|.)|\(\?<\w+>|\[(?:\\.|[^\\\]])*\]|\(\?i\)|[()]|\p{LC}/gsu;
/** Within a set: an escape, a range of letters or a letter. */
const partsOfSet = /\\.|\p{LC}(?:-\p{LC})?/gsu;

/** "(?i)" ignores case up to the end of its brackets: writes both cases of each letter there. */
function withBothCases(filter: string): string {
  const outside: boolean[] = [];
  let ignoresCase = false;
  return filter.replace(parts, (part) => {
    if (part === '(?i)') {
      ignoresCase = true;
      return '';
    }
    if (part.startsWith('(')) outside.push(ignoresCase);
    else if (part === ')') ignoresCase = outside.pop() ?? false;
    else if (ignoresCase && part.startsWith('[')) return part.replace(partsOfSet, bothCases);
    else if (ignoresCase && !part.startsWith('\\')) return `[${bothCases(part)}]`;
    return part;
  });
}

const bothCases = (part: string) => (part.startsWith('\\') ? part : part.toLowerCase() + part.toUpperCase());
