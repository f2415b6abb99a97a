/** A request's body: bytes from the page, or a file streamed from the home folder. */
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import type { HttpRequest } from '../../bridge/contract.ts';
import { insideHome } from '../inside-home.ts';

const chunkSize = 64 * 1024;

export interface RequestBody {
  length: number;
  chunks(): AsyncIterable<Uint8Array> | Iterable<Uint8Array>;
}

/**
 * The file wins if both are given. Null means no body at all, while an empty one has length 0 and
 * yields no chunks.
 */
export async function bodyOf({ body, bodyFile }: HttpRequest, home: string): Promise<RequestBody | null> {
  if (bodyFile !== null) {
    const path = await insideHome(home, bodyFile);
    // A missing file fails here, before the caller has a length or has opened a stream.
    const { size } = await stat(path);
    return { length: size, chunks: () => createReadStream(path, { highWaterMark: chunkSize }) };
  }
  if (body === null) return null;
  const content = Buffer.from(body);
  return { length: content.length, chunks: () => cut(content) };
}

/**
 * The pieces share memory with `content`. For 150,000 bytes they have 65,536, 65,536 and 18,928.
 */
function* cut(content: Uint8Array) {
  for (let start = 0; start < content.length; start += chunkSize)
    yield content.subarray(start, start + chunkSize);
}
