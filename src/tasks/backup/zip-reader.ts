/** Reads a ZIP archive from its table of contents on, and checks whatever it takes out of it. */
import { Inflate, ZipPassThrough } from 'fflate';
import { bridge } from '../../../bridge/client.ts';
import { FileWriter } from '../../common/file-writer.ts';
import { BadArchive } from './archive-format.ts';

export interface ZipEntry {
  name: string;
  isPacked: boolean;
  packedSize: number;
  size: number;
  checksum: number;
  start: number;
}

// The parts of the format: the end of the archive, an entry in its table of contents, the head before the content.
const endMark = 0x06054b50;
const endLength = 22;
const longestComment = 0xffff;
const entryMark = 0x02014b50;
const entryLength = 46;
const headMark = 0x04034b50;
const headLength = 30;

const largestTable = 16 * 1024 * 1024;

export async function readEntries(path: string): Promise<ZipEntry[]> {
  const size = (await bridge.call('file.stat', path))?.size ?? 0;
  const tailStart = Math.max(0, size - endLength - longestComment);
  const tail = await read(path, tailStart, size - tailStart);
  let end = tail.byteLength - endLength;
  while (end >= 0 && tail.getUint32(end, true) !== endMark) end--;
  if (end < 0) throw new BadArchive('incomplete');
  const count = tail.getUint16(end + 10, true);
  const length = tail.getUint32(end + 12, true);
  const start = tail.getUint32(end + 16, true);
  if (length > largestTable || start + length > tailStart + end) throw damaged();

  const table = await read(path, start, length);
  const entries: ZipEntry[] = [];
  for (let at = 0; entries.length < count;) {
    if (at + entryLength > length || table.getUint32(at, true) !== entryMark) throw damaged();
    const nameLength = table.getUint16(at + 28, true);
    const next =
      at + entryLength + nameLength + table.getUint16(at + 30, true) + table.getUint16(at + 32, true);
    if (next > length) throw damaged();
    entries.push(readEntry(table, at, nameLength));
    at = next;
  }
  return entries;
}

function readEntry(table: DataView<ArrayBuffer>, at: number, nameLength: number): ZipEntry {
  const name = new TextDecoder().decode(new Uint8Array(table.buffer, at + entryLength, nameLength));
  const method = table.getUint16(at + 10, true);
  const isEncrypted = (table.getUint16(at + 8, true) & 1) === 1;
  if (isEncrypted || (method !== 0 && method !== 8)) throw new BadArchive('unreadable');
  return {
    name: safePath(name),
    isPacked: method === 8,
    checksum: table.getUint32(at + 16, true),
    packedSize: table.getUint32(at + 20, true),
    size: table.getUint32(at + 24, true),
    start: table.getUint32(at + 42, true),
  };
}

/** A path that begins at a root is taken as relative. */
function safePath(name: string): string {
  const parts = name.split(/[/\\]/);
  if (parts.includes('..')) throw new BadArchive('outsidePath');
  return parts.filter((part) => part !== '' && part !== '.').join('/');
}

const pieceSize = 512 * 1024;
/** Packed bytes can become a thousand times as many, so only few are unpacked at once. */
const unpackedAtOnce = 8 * 1024;

/** Writes the content of an entry to a new file. */
export async function unpack(archive: string, entry: ZipEntry, target: string): Promise<void> {
  const { name, size, packedSize } = entry;
  const head = await read(archive, entry.start, headLength);
  if (head.getUint32(0, true) !== headMark) throw damaged();
  const start = entry.start + headLength + head.getUint16(26, true) + head.getUint16(28, true);

  const file = new FileWriter(target);
  // It writes archives, and computes the checksum on the way.
  const content = new ZipPassThrough(name);
  content.ondata = (_, piece) => file.add(piece);
  const inflate = new Inflate((piece) => content.push(piece));
  for (let at = 0; at < packedSize; at += pieceSize) {
    const { buffer } = await read(archive, start + at, Math.min(pieceSize, packedSize - at));
    for (let from = 0; from < buffer.byteLength; from += unpackedAtOnce) {
      const packed = new Uint8Array(buffer.slice(from, from + unpackedAtOnce));
      if (entry.isPacked) inflatePiece(inflate, packed, at + from + packed.length === packedSize);
      else content.push(packed);
      if (content.size > size) throw new BadArchive('tooLarge');
      await file.writeWhenFull();
    }
  }
  content.push(new Uint8Array(), true);
  if (content.size !== size || content.crc >>> 0 !== entry.checksum) throw damaged();
  await file.end();
}

function inflatePiece(inflate: Inflate, packed: Uint8Array, isLast: boolean): void {
  try {
    inflate.push(packed, isLast);
  } catch {
    throw damaged();
  }
}

async function read(path: string, start: number, length: number): Promise<DataView<ArrayBuffer>> {
  const bytes = await bridge.call('file.read', path, start, length);
  if (bytes?.length !== length) throw damaged();
  return new DataView(new Uint8Array(bytes).buffer);
}

const damaged = () => new BadArchive('damaged');
