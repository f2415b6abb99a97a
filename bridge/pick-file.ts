import { bridge, host } from './client.ts';

export interface PickedFile {
  name: string;
  /** A copy in the app's folder for temporary files. */
  path: string;
}

const chunkSize = 4 * 1024 * 1024;

/** Lets the user pick a file; `accept` works as on an `<input>`. Returns null if the user cancels. */
export async function pickFile(accept = ''): Promise<PickedFile | null> {
  const file = await askForFile(accept);
  if (!file) return null;
  const path = `${host.facts.home}/temporary/${crypto.randomUUID()}`;
  try {
    await bridge.call('file.write', path, '');
    for (let start = 0; start < file.size; start += chunkSize) {
      const chunk = await file.slice(start, start + chunkSize).arrayBuffer();
      await bridge.call('file.append', path, new Uint8Array(chunk));
    }
  } catch (error) {
    await bridge.call('file.delete', path).catch(() => {});
    throw error;
  }
  return { name: file.name, path };
}

function askForFile(accept: string): Promise<File | null> {
  const input = document.createElement('input');
  input.type = 'file';
  input.accept = accept;
  input.hidden = true;
  document.body.append(input);
  return new Promise<File | null>((resolve) => {
    input.addEventListener('change', () => resolve(input.files?.[0] ?? null));
    input.addEventListener('cancel', () => resolve(null));
    input.click();
  }).finally(() => input.remove());
}
