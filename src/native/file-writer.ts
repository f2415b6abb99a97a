/** Writes a new file piece by piece and keeps about a megabyte of it in memory. */
import { bridge } from '../../bridge/client.ts';

const most = 1024 * 1024;

export class FileWriter {
  #pieces: Uint8Array<ArrayBuffer>[] = [];
  #waiting = 0;
  size = 0;

  /** The file must not exist yet. */
  constructor(readonly path: string) {}

  /** The piece may not change afterwards. */
  add(piece: Uint8Array<ArrayBuffer>): void {
    this.#pieces.push(piece);
    this.#waiting += piece.length;
    this.size += piece.length;
  }

  /** To be awaited between pieces. */
  async writeWhenFull(): Promise<void> {
    if (this.#waiting >= most) await this.end();
  }

  /** Writes what is left; also an empty file. */
  async end(): Promise<void> {
    const bytes = new Uint8Array(this.#waiting);
    let at = 0;
    for (const piece of this.#pieces) {
      bytes.set(piece, at);
      at += piece.length;
    }
    this.#pieces = [];
    this.#waiting = 0;
    await bridge.call('file.append', this.path, bytes);
  }
}
