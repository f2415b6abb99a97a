/**
 * Reads a site's response as tolerantly as browsers do. Node's parser rejects what some routers and old servers send.
 * Each response has a connection of its own, so nothing can hide behind a malformed one.
 */
import type { Socket } from 'node:net';

/** In bytes. Node's own 16 KB is less than the cookies of some sites. */
export const maxHeaderSize = 256 * 1024;

export interface SiteResponse {
  status: number;
  reason: string;
  /** Names and values alternate, as in Node's `rawHeaders`. `Transfer-Encoding` is left out: the body is decoded. */
  headers: string[];
  body: AsyncIterable<Buffer>;
}

export async function readResponse(site: Socket, method = 'GET'): Promise<SiteResponse> {
  const input = new Input(site);
  let head: Head;
  // Skip preliminary responses, such as "100 Continue".
  do head = parseHead(await readHead(input));
  while (head.status < 200);
  const hasBody = method !== 'HEAD' && ![204, 304].includes(head.status);
  const body = hasBody && head.isChunked ? readChunks(input) : input.bytes(hasBody ? head.length : 0);
  return { ...head, body: untilClosed(body, site) };
}

/** Closes the connection after the body, because some sites leave it open. */
async function* untilClosed(body: AsyncIterable<Buffer>, site: Socket): AsyncGenerator<Buffer> {
  try {
    yield* body;
  } finally {
    site.destroy();
  }
}

async function readHead(input: Input): Promise<string> {
  let head = '';
  for (;;) {
    const line = await input.line();
    const isBlank = /^\r?\n?$/.test(line);
    if (isBlank && (head || !line)) return head;
    if (!isBlank) head += line;
  }
}

interface Head extends Omit<SiteResponse, 'body'> {
  isChunked: boolean;
  /** Of the body; infinite if it ends with the connection. */
  length: number;
}

function parseHead(head: string): Head {
  const [first = '', ...lines] = head
    .replaceAll('\r', '')
    // Folded headers continue on the next line.
    .replace(/\n[\t ]+/g, ' ')
    .split('\n');
  const [, status, reason = ''] = /^HTTP\S* +([1-9]\d\d)(?!\d) ?([\t -~\x80-\xff]*)$/i.exec(first) ?? [];
  if (!status) throw new Error(`The server sent ${head ? 'an invalid' : 'no'} response`);
  const headers: string[] = [];
  const lengths = new Set<string>();
  let isChunked = false;
  for (const line of lines) {
    const [, name, text = ''] = /^([\w!#$%&'*+.^`|~-]+)[\t ]*:[\t ]*(.*)$/.exec(line) ?? [];
    if (!name) continue;
    // Node refuses to pass control characters on.
    const value = text.replace(/[^\t -~\x80-\xff]/g, '');
    if (/^transfer-encoding$/i.test(name)) isChunked ||= /\bchunked\b/i.test(value);
    // Only the first few, because tens of thousands would keep the core busy.
    else if (/^content-length$/i.test(name)) for (const each of value.split(',', 9)) lengths.add(each.trim());
    else headers.push(name, value);
  }
  // Browsers take a 205 as complete after its headers, whatever these say.
  if (status === '205')
    return { status: 205, reason, headers: [...headers, 'Content-Length', '0'], isChunked: false, length: 0 };
  // Chunks override a length.
  const [length, other] = isChunked ? [] : [...lengths].filter((each) => /^\d+$/.test(each));
  if (other) throw new Error('The server sent different lengths');
  if (length) headers.push('Content-Length', length);
  return { status: Number(status), reason, headers, isChunked, length: Number(length ?? Infinity) };
}

async function* readChunks(input: Input): AsyncGenerator<Buffer> {
  for (;;) {
    const [size] = /^[\da-f]+/i.exec(await input.line()) ?? [];
    if (!size) throw new Error('The server sent an invalid chunk');
    // What follows the last chunk is not passed on.
    if (/^0+$/.test(size)) return;
    yield* input.bytes(parseInt(size, 16));
    await input.line();
  }
}

/** Reads lines and bytes from a connection. */
class Input {
  readonly #chunks: AsyncIterator<Buffer>;
  #data: Buffer = Buffer.alloc(0);
  /** All lines since the last bytes of a body: blank ones, preliminary responses, headers and chunk sizes. */
  #lineSize = 0;

  constructor(socket: Socket) {
    this.#chunks = socket[Symbol.asyncIterator]() as AsyncIterator<Buffer>;
  }

  /** The next line with its line feed, or what is left when the connection has ended. */
  async line(): Promise<string> {
    // As in HTTP/2, each line counts for 32 bytes more, since many short ones would keep the core busy, too.
    this.#lineSize += 32;
    let line = '';
    for (;;) {
      // Looks only at new data, because a site may send a long line byte by byte.
      const end = this.#data.indexOf('\n') + 1;
      const part = this.#take(end || this.#data.length);
      this.#lineSize += part.length;
      if (this.#lineSize > maxHeaderSize) throw new Error('The server sent too many headers');
      line += part.toString('latin1');
      if (end || !(await this.#receive())) return line;
    }
  }

  async *bytes(count: number): AsyncGenerator<Buffer> {
    this.#lineSize = 0;
    for (let left = count; left > 0;) {
      if (this.#data.length === 0 && !(await this.#receive())) {
        if (left === Infinity) return;
        throw new Error('The server closed the connection too early');
      }
      const part = this.#take(left);
      left -= part.length;
      yield part;
    }
  }

  /** Replaces the data, which has all been taken. Returns false when the connection has ended. */
  async #receive(): Promise<boolean> {
    const { done, value } = await this.#chunks.next();
    if (!done) this.#data = value;
    return !done;
  }

  #take(count: number): Buffer {
    const taken = this.#data.subarray(0, count);
    this.#data = this.#data.subarray(taken.length);
    return taken;
  }
}
