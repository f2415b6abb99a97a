import { bridge } from '../../bridge/client.ts';
import { base64Text } from '../common/base64.ts';

/**
 * An image file as a data URL for an `<img>`; null if the file is missing. Browsers detect every image type from the
 * content except SVG.
 */
export async function imageAddress(path: string, isSvg = path.endsWith('.svg')): Promise<string | null> {
  const bytes = await bridge.call('file.read', path);
  if (!bytes) return null;
  return `data:${isSvg ? 'image/svg+xml' : 'image/png'};base64,${base64Text(bytes)}`;
}
