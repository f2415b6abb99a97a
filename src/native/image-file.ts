import { bridge } from '../../bridge/client.ts';

/**
 * The picture in a file as an address for an `<img>`; nothing for a missing file. Browsers find out the kind of a
 * picture themselves, but for SVG.
 */
export async function imageAddress(path: string, isSvg = path.endsWith('.svg')): Promise<string | null> {
  const bytes = await bridge.call('file.read', path);
  if (!bytes) return null;
  const characters = Array.from(bytes, (byte) => String.fromCharCode(byte)).join('');
  return `data:${isSvg ? 'image/svg+xml' : 'image/png'};base64,${btoa(characters)}`;
}
