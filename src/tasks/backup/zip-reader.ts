/** Reads a ZIP archive through its central directory, and validates everything it extracts. */
import { Inflate, ZipPassThrough } from 'fflate';
import { bridge } from '../../../bridge/client.ts';
import { FileWriter } from '../../common/file-writer.ts';
import { BadArchive } from './archive-format.ts';

/**
 * One file as the central directory describes it. The values are claims of the archive until
 * unpack has compared them with the data.
 */
export interface ZipEntry {
  name: string;
  /** 0: stored, 8: deflated. Null if the entry is encrypted. */
  method: number | null;
  packedSize: number;
  size: number;
  checksum: number;
  /**
   * Offset of the local file header, not of the data behind it.
   */
  start: number;
}

// ZIP structures: end of central directory record, central directory entry, local file header.
const endSignature = 0x06054b50;
const endLength = 22;
/**
 * The comment's length is a 16-bit field, so the end record starts at most 22 + 65535 bytes before
 * the end of the file.
 */
const longestComment = 0xffff;
const entrySignature = 0x02014b50;
const entryLength = 46;
const headSignature = 0x04034b50;
const headLength = 30;

/**
 * The central directory is held in memory as a whole, hence a limit.
 */
const largestTable = 16 * 1024 * 1024;

export async function readEntries(path: string): Promise<ZipEntry[]> {
  const size = (await bridge.call('file.stat', path))?.size ?? 0;
  const tailStart = Math.max(0, size - endLength - longestComment);
  const tail = await read(path, tailStart, size - tailStart);
  let end = tail.byteLength - endLength;
  // Searches backwards, since a comment of unknown length may follow the record. A file of 10
  // bytes starts at -12 and is reported as incomplete.
  while (end >= 0 && tail.getUint32(end, true) !== endSignature) end--;
  if (end < 0) throw new BadArchive('incomplete');
  const count = tail.getUint16(end + 10, true);
  const length = tail.getUint32(end + 12, true);
  const start = tail.getUint32(end + 16, true);
  // The directory must end at or before the end record, whose absolute position is `tailStart +
  // end`. The sum cannot overflow, as both fields are 32-bit and numbers are exact up to 2 ** 53.
  if (length > largestTable || start + length > tailStart + end) throw corrupt();

  const table = await read(path, start, length);
  const entries: ZipEntry[] = [];
  for (let at = 0; entries.length < count;) {
    // The bounds check comes first; reading the signature beyond the table would throw a
    // RangeError instead of a BadArchive.
    if (at + entryLength > length || table.getUint32(at, true) !== entrySignature) throw corrupt();
    const nameLength = table.getUint16(at + 28, true);
    // Name, extra field and comment follow the fixed part. For "config.json" without the other
    // two, the next entry is 46 + 11 = 57 bytes further.
    const next =
      at + entryLength + nameLength + table.getUint16(at + 30, true) + table.getUint16(at + 32, true);
    if (next > length) throw corrupt();
    entries.push(readEntry(table, at, nameLength));
    at = next;
  }
  // Skip paths that lead out of the archive.
  return entries.filter(({ name }) => !name.split('/').includes('..'));
}

/**
 * The caller has checked that the entry lies within the table. Bytes that are not valid UTF-8
 * become replacement characters and do not fail.
 */
function readEntry(table: DataView<ArrayBuffer>, at: number, nameLength: number): ZipEntry {
  const name = new TextDecoder().decode(new Uint8Array(table.buffer, at + entryLength, nameLength));
  const isEncrypted = (table.getUint16(at + 8, true) & 1) === 1;
  return {
    name: relativePath(name),
    method: isEncrypted ? null : table.getUint16(at + 10, true),
    checksum: table.getUint32(at + 16, true),
    packedSize: table.getUint32(at + 20, true),
    size: table.getUint32(at + 24, true),
    start: table.getUint32(at + 42, true),
  };
}

/** An absolute path is treated as relative. */
const relativePath = (name: string): string =>
  name
    .split(/[/\\]/)
    .filter((part) => part !== '' && part !== '.')
    .join('/');

const chunkSize = 512 * 1024;
/** Compressed data can expand a thousandfold, so inflate only a little at a time. */
const unpackedAtOnce = 8 * 1024;

/** Writes the content of an entry to a new file. */
export async function unpack(archive: string, entry: ZipEntry, target: string): Promise<void> {
  const { name, method, size, packedSize } = entry;
  // Also rejects encrypted entries, whose method is null.
  if (method !== 0 && method !== 8) throw new BadArchive('unreadable');
  const head = await read(archive, entry.start, headLength);
  if (head.getUint32(0, true) !== headSignature) throw corrupt();
  // The lengths are taken from the local header because its extra field may differ from the one in
  // the central directory.
  const start = entry.start + headLength + head.getUint16(26, true) + head.getUint16(28, true);

  const file = new FileWriter(target);
  // A ZIP writer stream, used here only because it computes the CRC and size.
  const content = new ZipPassThrough(name);
  content.ondata = (_, chunk) => file.add(chunk);
  // Both methods end in `content`, which counts the bytes and passes them on to the file: deflated
  // data by way of `inflate`, stored data directly.
  const inflate = new Inflate((chunk) => content.push(chunk));
  for (let at = 0; at < packedSize; at += chunkSize) {
    // The last read is shortened because `read` rejects anything but the exact length.
    const { buffer } = await read(archive, start + at, Math.min(chunkSize, packedSize - at));
    for (let from = 0; from < buffer.byteLength; from += unpackedAtOnce) {
      const packed = new Uint8Array(buffer.slice(from, from + unpackedAtOnce));
      // True only for the final piece. With 600 KiB packed, that is at 512 + 80 + 8 KiB.
      if (method === 8) inflateChunk(inflate, packed, at + from + packed.length === packedSize);
      else content.push(packed);
      // Checked after each small piece, so an entry that understates its size is stopped early and
      // not after filling the disk.
      if (content.size > size) throw new BadArchive('tooLarge');
      await file.writeWhenFull();
    }
  }
  // The stream sets its `crc` only on the final push, so this empty one is needed even when all
  // the data has arrived.
  content.push(new Uint8Array(), true);
  // `>>> 0` makes the checksum unsigned, as getUint32 returns it: -1 becomes 4294967295.
  if (content.size !== size || content.crc >>> 0 !== entry.checksum) throw corrupt();
  await file.end();
}

/**
 * Turns fflate's own errors into a BadArchive, which restore can report as a problem.
 */
function inflateChunk(inflate: Inflate, packed: Uint8Array, isLast: boolean): void {
  try {
    inflate.push(packed, isLast);
  } catch {
    throw corrupt();
  }
}

/**
 * Returns exactly `length` bytes or throws. The copy gives the view a buffer of its own that
 * starts at offset 0, which callers rely on when they use `.buffer` directly.
 */
async function read(path: string, start: number, length: number): Promise<DataView<ArrayBuffer>> {
  const bytes = await bridge.call('file.read', path, start, length);
  if (bytes?.length !== length) throw corrupt();
  return new DataView(new Uint8Array(bytes).buffer);
}

const corrupt = () => new BadArchive('damaged');
