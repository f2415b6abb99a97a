/** Estimates whether a regular expression may backtrack for long, so that only such patterns need a time limit. */
import { maxEndpointLength } from '../connections/request.ts';

/** An upper bound for the ways in which the pattern can be tried at one position of a host name. */
export function waysToMatch(pattern: string): number {
  // A repeated group can match the same text in exponentially many ways.
  if (/\)[*+{]/.test(pattern)) return Infinity;
  const count = (part: string, form: RegExp) => part.match(form)?.length ?? 0;
  // Alternatives add up within a group, and multiply with those of the next one.
  return pattern.split('(').reduce((ways, part) => {
    const repeats = maxEndpointLength ** count(part, /[*+{]/g);
    return ways * repeats * 2 ** count(part, /\?/g) * (1 + count(part, /\|/g));
  }, 1);
}
