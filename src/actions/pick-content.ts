import { bridge } from '../../bridge/client.ts';
import { picker } from '../native/picker.ts';

/** Lets the user pick a file. Returns its name and bytes, or null if the user cancels. */
export async function pickContent(): Promise<{ name: string; bytes: Uint8Array } | null> {
  const file = await picker.pickFile();
  if (!file) return null;
  const bytes = await bridge.call('file.read', file.path);
  await bridge.call('file.delete', file.path);
  return bytes && { name: file.name, bytes };
}
