/** Compiles the filters of proxy groups, which are written for an engine that knows "(?i)". */

export function filterPattern(filter: string): RegExp {
  // The time limit cannot interrupt the compilation, which takes up to 30 µs a character.
  if (filter.length > 50_000) throw new Error('its filter is too long');
  // At the start, where it usually is, it is the flag of the whole pattern.
  const rest = filter.replace(/^\(\?i\)/, '');
  const flags = rest === filter ? '' : 'i';
  const source = withBothCases(rest);
  try {
    // Unicode mode is needed for flag emoji and other astral characters, but rejects unnecessary escapes.
    return new RegExp(source, `${flags}u`);
  } catch {
    return new RegExp(source, flags);
  }
}

const escape = String.raw`\\(?:[pPku][{<][\w=]*[}>]|u\w{4}|x\w\w|.)`;
/**
 * An escape, the name of a capture, a set of characters, "(?i)" or "(?i:", a bracket or a letter. The end of a set is
 * optional: otherwise the search for it would start again at each "[", which takes quadratic time.
 */
const parts = new RegExp(String.raw`${escape}|\(\?<\w+>|\[(?:\\.|[^\\\]])*\]?|\(\?i[):]|[()]|\p{LC}`, 'gsu');
/** Within a set: an escape, a range of letters or a letter. */
const partsOfSet = new RegExp(String.raw`${escape}|\p{LC}(?:-\p{LC})?`, 'gsu');

/** "(?i)" and "(?i:" ignore case up to the end of their brackets: writes both cases of each letter there. */
function withBothCases(filter: string): string {
  const outside: boolean[] = [];
  let ignoresCase = false;
  return filter.replace(parts, (part) => {
    if (part.startsWith('(')) {
      if (part !== '(?i)') outside.push(ignoresCase);
      ignoresCase ||= part.startsWith('(?i');
      return part.replace('(?i)', '').replace('(?i:', '(?:');
    }
    if (part === ')') ignoresCase = outside.pop() ?? false;
    if (!ignoresCase || /^[\\)]/.test(part)) return part;
    return (part.startsWith('[') ? part : `[${part}]`).replace(partsOfSet, bothCases);
  });
}

const bothCases = (part: string) => (part.startsWith('\\') ? part : part.toLowerCase() + part.toUpperCase());
