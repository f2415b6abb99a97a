/** Compiles the filters of proxy groups, which are written for an engine that knows "(?i)". */

export function filterPattern(filter: string): RegExp {
  // At the start, where it usually is, it is the flag of the whole pattern.
  const rest = filter.replace(/^\(\?i\)/, '');
  const flags = rest === filter ? '' : 'i';
  const source = /\(\?i[):]/.test(rest) ? withBothCases(rest) : rest;
  try {
    // Unicode mode is needed for flag emoji and other astral characters, but rejects unnecessary escapes.
    return new RegExp(source, `${flags}u`);
  } catch {
    return new RegExp(source, flags);
  }
}

const escape = String.raw`\\(?:[pPku][{<][^}>]*[}>]|u.{4}|x..|.)`;
/** An escape, the name of a capture, a set of characters, "(?i)" or "(?i:", a bracket or a letter. */
const parts = new RegExp(String.raw`${escape}|\(\?<\w+>|\[(?:\\.|[^\\\]])*\]|\(\?i[):]|[()]|\p{LC}`, 'gsu');
/** Within a set: an escape, a range of letters or a letter. */
const partsOfSet = new RegExp(String.raw`${escape}|\p{LC}(?:-\p{LC})?`, 'gsu');

/** "(?i)" and "(?i:" ignore case up to the end of their brackets: writes both cases of each letter there. */
function withBothCases(filter: string): string {
  const outside: boolean[] = [];
  let ignoresCase = false;
  return filter.replace(parts, (part) => {
    if (part === '(?i)') {
      ignoresCase = true;
      return '';
    }
    if (part.startsWith('(')) {
      outside.push(ignoresCase);
      ignoresCase ||= part === '(?i:';
      return part === '(?i:' ? '(?:' : part;
    }
    if (part === ')') ignoresCase = outside.pop() ?? false;
    else if (ignoresCase && part.startsWith('[')) return part.replace(partsOfSet, bothCases);
    else if (ignoresCase && !part.startsWith('\\')) return `[${bothCases(part)}]`;
    return part;
  });
}

const bothCases = (part: string) => (part.startsWith('\\') ? part : part.toLowerCase() + part.toUpperCase());
