/** Takes parts out of a profile's configuration, and names those of the wrong shape. */
export type YamlMap = Readonly<Record<string, unknown>>;

/** None when it is missing. */
export function mapIn(config: YamlMap, key: string): YamlMap | null {
  const part = config[key] ?? null;
  if (part !== null && (typeof part !== 'object' || Array.isArray(part))) throw wrongShape(key, 'a map');
  return part as YamlMap | null;
}

/** Empty when it is missing. */
export function textsIn(config: YamlMap, key: string): readonly string[] {
  const part = config[key] ?? [];
  if (Array.isArray(part) && part.every((item) => typeof item === 'string')) return part;
  throw wrongShape(key, 'a list of texts');
}

const wrongShape = (key: string, wanted: string) =>
  new Error(`"${key}" in the configuration is not ${wanted}`);
