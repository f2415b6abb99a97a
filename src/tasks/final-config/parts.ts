/** Typed access to the keys of a profile's configuration. A value of the wrong type throws an error naming its key. */
export type YamlMap = Readonly<Record<string, unknown>>;

/** Returns null if the key is missing. */
export function mapIn(config: YamlMap, key: string): YamlMap | null {
  const part = config[key] ?? null;
  if (part !== null && (typeof part !== 'object' || Array.isArray(part))) throw wrongShape(key, 'a map');
  return part as YamlMap | null;
}

/** Returns an empty list if the key is missing. */
export function textsIn(config: YamlMap, key: string): readonly string[] {
  const part = config[key] ?? [];
  if (Array.isArray(part) && part.every((item) => typeof item === 'string')) return part;
  throw wrongShape(key, 'a list of texts');
}

const wrongShape = (key: string, wanted: string) =>
  new Error(`"${key}" in the configuration is not ${wanted}`);
