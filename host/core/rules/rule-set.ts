/** Parses the lines of a rule provider in its three formats: domain, ipcidr and classical. */
import { readCondition, type Rule } from '../../../values/rule-line.ts';

export function readRuleSet(behavior: string, lines: readonly string[]): Rule[] {
  const read = behavior === 'domain' ? readName : behavior === 'ipcidr' ? readRange : readCondition;
  return lines.map((line) => read(line.trim()));
}

const readRange = (line: string) => readCondition(`IP-CIDR,${line}`);

/** "+.x" matches x and its subdomains, ".x" only the subdomains, and "*" one label. */
function readName(line: string): Rule {
  if (line.startsWith('+.')) return readCondition(`DOMAIN-SUFFIX,${line.slice(2)}`);
  if (!line.startsWith('.') && !line.includes('*')) return readCondition(`DOMAIN,${line}`);
  const pattern = line
    .replace(/[.+?^${}()|[\]\\]/g, '\\$&')
    .replaceAll('*', '[^.]+')
    .replace(/^\\\./, '.+\\.');
  return readCondition(`DOMAIN-REGEX,^${pattern}$`);
}
