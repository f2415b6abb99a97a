/** The device's secure storage: one encrypted file, readable only by the user and excluded from backups. */
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { mkdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { BridgeError } from '../bridge/contract.ts';
import { serialized, nullIfMissing, replaceFile } from './disk.ts';
import type { Device, Handlers } from './handlers.ts';

const cipher = 'aes-256-gcm';
const keyLength = 32;
const ivLength = 12;
const tagLength = 16;
const onlyUser = 0o600;

export function secretCalls(
  device: Device,
): Pick<Handlers, `secret.${'read' | 'names' | 'write' | 'clear'}`> {
  const folder = join(device.folder, 'secrets');
  const keyFile = join(folder, 'key');
  const storeFile = join(folder, 'store');

  // Gives the stored key, or makes and stores one if the file is missing or not 32 bytes long. A
  // store written with an earlier key then fails in decrypted as unreadable. The calls reach this
  // inside serialized, so two first writes do not each make a key.
  async function key(): Promise<Buffer> {
    const known = await nullIfMissing(readFile(keyFile));
    if (known?.length === keyLength) return known;
    const made = randomBytes(keyLength);
    await mkdir(folder, { recursive: true, mode: 0o700 });
    await replaceFile(keyFile, made, onlyUser);
    return made;
  }

  // A missing store counts as empty and creates no key. A file of zero bytes is still a truthy
  // Buffer, so it goes to decrypted and is reported as unreadable.
  async function read(): Promise<Map<string, string>> {
    const content = await nullIfMissing(readFile(storeFile));
    return content ? decrypted(content, await key()) : new Map();
  }

  return {
    'secret.read': (name) => serialized(storeFile, async () => (await read()).get(name) ?? null),
    'secret.names': () => serialized(storeFile, async () => [...(await read()).keys()]),
    async 'secret.write'(name, value) {
      await serialized(storeFile, async () => {
        // Reading, changing and replacing happen in one serialized step; otherwise two writes
        // could start from the same map and one would be lost.
        const secrets = await read().catch(emptyWhenUnreadable);
        if (value === null) secrets.delete(name);
        else secrets.set(name, value);
        await replaceFile(storeFile, encrypted(secrets, await key()), onlyUser);
      });
      return null;
    },
    async 'secret.clear'() {
      // The key file stays and serves the next write. With force, clearing a store that does not
      // exist succeeds too.
      await serialized(storeFile, () => rm(storeFile, { force: true }));
      return null;
    },
  };
}

function encrypted(secrets: Map<string, string>, key: Buffer): Buffer {
  // GCM loses its protection if an IV repeats under the same key, so a new one is drawn for each
  // write.
  const iv = randomBytes(ivLength);
  const writer = createCipheriv(cipher, key, iv);
  const content = Buffer.concat([writer.update(JSON.stringify([...secrets])), writer.final()]);
  // Layout: IV in bytes 0 to 11, tag in 12 to 27, encrypted JSON from 28 on. decrypted relies on
  // these offsets.
  return Buffer.concat([iv, writer.getAuthTag(), content]);
}

function decrypted(content: Buffer, key: Buffer): Map<string, string> {
  try {
    const reader = createDecipheriv(cipher, key, content.subarray(0, ivLength), { authTagLength: tagLength });
    reader.setAuthTag(content.subarray(ivLength, ivLength + tagLength));
    // final() throws if the tag does not match, so changed content or a wrong key never gets as
    // far as JSON.parse.
    const text = Buffer.concat([reader.update(content.subarray(ivLength + tagLength)), reader.final()]);
    return new Map(JSON.parse(text.toString()) as [string, string][]);
  } catch {
    throw new BridgeError('unreadable', 'The secure storage cannot be read');
  }
}

/** A corrupt store cannot be recovered, so it must not block new secrets. */
function emptyWhenUnreadable(error: unknown): Map<string, string> {
  // Other errors, such as a failed disk read, pass through, so that a write does not replace a
  // store that may be intact.
  if (error instanceof BridgeError && error.code === 'unreadable') return new Map();
  throw error;
}
