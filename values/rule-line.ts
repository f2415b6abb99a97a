/** Parses a line of a rule list: TYPE,payload,target and flags. */

export interface Rule {
  /** The keyword, in upper case. */
  type: string;
  /** May contain commas, in regular expressions and logical rules. */
  payload: string;
  /** The proxy or group for matching requests; empty if it is missing, and for conditions. */
  target: string;
  /** This rule does not trigger a DNS lookup. */
  noResolve: boolean;
  /** The source address is compared, not the target's. */
  isSource: boolean;
}

export function readRule(line: string): Rule {
  const rule = readCondition(line);
  const { payload } = rule;
  const end = payload.lastIndexOf(',');
  rule.payload = payload.slice(0, Math.max(end, 0)).trimEnd();
  rule.target = payload.slice(end + 1).trimStart();
  return rule;
}

/** Parses a line without a target, as found in rule sets and logical rules. */
export function readCondition(line: string): Rule {
  const comma = line.indexOf(',');
  const start = comma < 0 ? line.length : comma;
  let end = line.length;
  const flags = { noResolve: false, isSource: false };
  // The first part after the type is never a flag: a payload or a target can be called "src" as well.
  for (let at = line.lastIndexOf(','); at > start; at = line.lastIndexOf(',', end - 1)) {
    const part = line.slice(at + 1, end).trim();
    if (part === 'no-resolve') flags.noResolve = true;
    else if (part === 'src') flags.isSource = true;
    else if (part !== '') break;
    end = at;
  }
  return {
    type: line.slice(0, start).trim().toUpperCase(),
    payload: line.slice(start + 1, end).trim(),
    target: '',
    ...flags,
  };
}

/** Real rules nest two or three conditions, with two brackets each. Each level is scanned again for its conditions. */
const maxDepth = 40;

/** The conditions of "((A,a),(B,(…)))". */
export function conditionsIn(payload: string): Rule[] {
  const found: Rule[] = [];
  let depth = 0;
  let start = 0;
  for (let i = 0; i < payload.length; i++) {
    if (payload[i] === '(' && ++depth === 2) start = i + 1;
    if (depth > maxDepth) throw new Error('its conditions are nested too deeply');
    if (payload[i] === ')' && depth-- === 2) found.push(readCondition(payload.slice(start, i)));
  }
  if (depth !== 0 || found.length === 0) throw new Error(`the brackets in ${payload} are unbalanced`);
  return found;
}
