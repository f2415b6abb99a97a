/** DNS and hosts of the final configuration. */
import { Dns } from '../../models/core-settings.ts';
import { textsIn, type YamlMap } from './parts.ts';

/** The core's name for the resolver of the phone. */
const systemResolver = 'system://';

/** Several addresses in one text become a list. */
function addresses(text: string): string | string[] {
  const pieces = text.split(/[, ;]+/).filter((piece) => piece !== '');
  return pieces.length > 1 ? pieces : text;
}

const addressMap = (texts: ReadonlyMap<string, string>) =>
  Object.fromEntries(Array.from(texts, ([name, value]) => [name, addresses(value)]));

/** The user's hosts come over those of the profile. */
export const mergeHosts = (own: YamlMap | null, hosts: ReadonlyMap<string, string>): YamlMap => ({
  ...own,
  ...addressMap(hosts),
});

interface DnsSettings {
  dns: Dns;
  overrideDns: boolean;
  appendSystemDns: boolean;
}

/** The user's DNS settings take the place of a profile's that are switched off, or always with `overrideDns`. */
export function mergeDns(own: YamlMap | null, { dns, overrideDns, appendSystemDns }: DnsSettings): YamlMap {
  const isEnabled = own?.enable === true;
  const merged = overrideDns || !isEnabled ? fromSettings(dns, !isEnabled) : own;
  if (!appendSystemDns) return merged;
  const nameserver = textsIn(merged, 'nameserver');
  if (nameserver.includes(systemResolver)) return merged;
  return { ...merged, nameserver: [...nameserver, systemResolver] };
}

function fromSettings(dns: Dns, withSystem: boolean): YamlMap {
  const nameserver = withSystem ? [...dns.nameserver, systemResolver] : dns.nameserver;
  return {
    ...(Dns.write({ ...dns, nameserver }) as YamlMap),
    'nameserver-policy': addressMap(dns.nameserverPolicy),
  };
}
