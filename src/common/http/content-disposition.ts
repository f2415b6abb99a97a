/** The file name in a Content-Disposition header, or null. */
export function fileNameFromDisposition(header: string | null): string | null {
  const parameters = new Map<string, string>();
  for (const [, name, value] of (header ?? '').matchAll(/;\s*([^\s=;]+)\s*=\s*("(?:\\.|[^"\\])*"|[^;]*)/g))
    parameters.set(name!.toLowerCase(), unquoted(value!.trim()));
  const encoded = parameters.get('filename*')?.split("''")[1];
  return (encoded && decoded(encoded)) || readAsUtf8(parameters.get('filename') ?? '') || null;
}

const unquoted = (value: string) =>
  value.startsWith('"') ? value.slice(1, -1).replace(/\\(.)/g, '$1') : value;

function decoded(value: string): string | null {
  try {
    return decodeURIComponent(value);
  } catch {
    return null;
  }
}

/** Headers are decoded as Latin-1, but many servers send UTF-8. */
function readAsUtf8(value: string): string {
  const bytes = Uint8Array.from(value, (character) => character.charCodeAt(0));
  if (/[^\0-\xff]/.test(value)) return value;
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return value;
  }
}
