import { bridge } from '../../bridge/client.ts';
import { picker } from '../native/picker.ts';

/** Name and bytes of a file that the user picks. Nothing when the user cancels. */
export async function pickContent(): Promise<{ name: string; bytes: Uint8Array } | null> {
  const file = await picker.pickFile();
  if (!file) return null;
  const bytes = await bridge.call('file.read', file.path);
  await bridge.call('file.delete', file.path);
  return bytes && { name: file.name, bytes };
}
