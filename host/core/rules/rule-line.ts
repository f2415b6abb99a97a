/** Parses a line of the rule list. */

export interface Rule {
  /** The keyword, in upper case. */
  type: string;
  payload: string;
  /** The proxy or group for matching requests; empty for conditions. */
  target: string;
  /** This rule does not trigger a DNS lookup. */
  noResolve: boolean;
  /** The source address is compared, not the target's. */
  isSource: boolean;
}

const modifiers = new Set(['no-resolve', 'src']);

export function readRule(line: string): Rule {
  const { payload, ...rule } = readCondition(line);
  // The payload itself may contain commas, in regular expressions and logical rules.
  const end = payload.lastIndexOf(',');
  const target = payload.slice(end + 1);
  if (!target) throw new Error(`rule "${line}": the target is missing`);
  return { ...rule, payload: payload.slice(0, Math.max(end, 0)), target };
}

/** Parses a line without a target, as found in rule sets and logical rules. */
export function readCondition(line: string): Rule {
  const [type = '', ...parts] = line.split(',').map((part) => part.trim());
  const found = new Set<string>();
  while (parts.length > 1 && modifiers.has(parts.at(-1)!)) found.add(parts.pop()!);
  return {
    type: type.toUpperCase(),
    payload: parts.join(','),
    target: '',
    noResolve: found.has('no-resolve'),
    isSource: found.has('src'),
  };
}

/** The conditions of "((A,a),(B,(…)))". */
export function conditionsIn(payload: string): Rule[] {
  const found: Rule[] = [];
  let depth = 0;
  let start = 0;
  for (let i = 0; i < payload.length; i++) {
    if (payload[i] === '(' && ++depth === 2) start = i + 1;
    if (payload[i] === ')' && depth-- === 2) found.push(readCondition(payload.slice(start, i)));
  }
  if (depth !== 0 || found.length === 0) throw new Error(`the brackets in ${payload} are unbalanced`);
  return found;
}
