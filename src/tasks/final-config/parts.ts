/** Typed access to the keys of a profile's configuration. A value of the wrong type throws an error naming its key. */
import { anyMap } from '../../../values/profile-fields.ts';
import { json, type Kind } from '../../../values/record.ts';

export type YamlMap = Readonly<Record<string, unknown>>;

const yamlMap = anyMap(json);

/** Returns null if the key is missing. */
export function mapIn(config: YamlMap, key: string): YamlMap | null {
  const part = partOf(config, key, yamlMap);
  return part && Object.fromEntries(part);
}

/** Returns null if the key is missing. */
export function partOf<T>(config: YamlMap, key: string, kind: Kind<T>): T | null {
  const part = config[key] ?? null;
  try {
    return part === null ? null : kind.read(part);
  } catch (error) {
    throw new Error(`"${key}" in the configuration: ${(error as Error).message}`, { cause: error });
  }
}
