/** Writes a new file in chunks, buffering about a megabyte in memory. */
import { bridge } from '../../bridge/client.ts';
import { joinBytes } from './collections.ts';

/** Each write waits for the disk, so small chunks are batched. */
const bufferSize = 1024 * 1024;

export class FileWriter {
  readonly #chunks: Uint8Array[] = [];
  #buffered = 0;

  /** The file must not exist yet. */
  constructor(readonly path: string) {}

  /** The chunk is not copied: do not modify it afterwards. */
  add(chunk: Uint8Array): void {
    this.#chunks.push(chunk);
    this.#buffered += chunk.length;
  }

  /** Await this between chunks. */
  async writeWhenFull(): Promise<void> {
    if (this.#buffered >= bufferSize) await this.end();
  }

  /** Flushes the buffer. Creates the file even if nothing was added. */
  async end(): Promise<void> {
    this.#buffered = 0;
    await bridge.call('file.append', this.path, joinBytes(this.#chunks.splice(0)));
  }
}
