/** Writes a new file piece by piece and keeps about a megabyte of it in memory. */
import { bridge } from '../../bridge/client.ts';
import { joinBytes } from './collections.ts';

/** Each write waits for the disk, so small pieces go there together. */
const most = 1024 * 1024;

export class FileWriter {
  readonly #pieces: Uint8Array[] = [];
  #waiting = 0;

  /** The file must not exist yet. */
  constructor(readonly path: string) {}

  /** The piece may not change afterwards. */
  add(piece: Uint8Array): void {
    this.#pieces.push(piece);
    this.#waiting += piece.length;
  }

  /** To be awaited between pieces. */
  async writeWhenFull(): Promise<void> {
    if (this.#waiting >= most) await this.end();
  }

  /** Writes what is left; also an empty file. */
  async end(): Promise<void> {
    this.#waiting = 0;
    await bridge.call('file.append', this.path, joinBytes(this.#pieces.splice(0)));
  }
}
