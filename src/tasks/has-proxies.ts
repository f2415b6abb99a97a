import { readYaml } from '../../values/yaml.ts';

const isMapping = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** Whether the bytes are a UTF-8 YAML configuration with a list of proxies or with proxy providers. */
export function hasProxies(bytes: Uint8Array): boolean {
  try {
    const config = readYaml(new TextDecoder('utf-8', { fatal: true }).decode(bytes));
    return isMapping(config) && (Array.isArray(config.proxies) || isMapping(config['proxy-providers']));
  } catch {
    return false;
  }
}
