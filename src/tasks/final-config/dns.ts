/** DNS and hosts of the final configuration. */
import { anyBool, hostMap } from '../../../values/profile-fields.ts';
import { Dns } from '../../models/core-settings.ts';
import { partOf, type YamlMap } from './parts.ts';

/** The core's name for the system resolver. */
const systemResolver = 'system://';

/** Splits a string with several addresses into a list; a single address stays a string. */
function addresses(text: string): string | string[] {
  const parts = text.split(/[, ;]+/).filter((part) => part !== '');
  return parts.length > 1 ? parts : text;
}

const addressMap = (texts: ReadonlyMap<string, string>) =>
  Object.fromEntries(Array.from(texts, ([name, value]) => [name, addresses(value)]));

/** The user's hosts override the profile's. */
export const mergeHosts = (profile: YamlMap, hosts: ReadonlyMap<string, string>): YamlMap =>
  Object.fromEntries([...(partOf(profile, 'hosts', hostMap) ?? []), ...hostMap.read(addressMap(hosts))]);

interface DnsSettings {
  dns: Dns;
  overrideDns: boolean;
  appendSystemDns: boolean;
}

/** The user's DNS settings replace the profile's if those are disabled, or always with `overrideDns`. */
export function mergeDns(own: YamlMap | null, { dns, overrideDns, appendSystemDns }: DnsSettings): YamlMap {
  const isEnabled = anyBool.lenient(false).read(own?.enable);
  const merged = own && isEnabled && !overrideDns ? own : fromSettings(dns, !isEnabled);
  if (!appendSystemDns) return merged;
  const nameserver: unknown[] = [merged.nameserver ?? []].flat();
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
