/** Files that the core fetches for itself: provider lists and geo data. */
import { HttpLimits, HttpRequest, type HttpHead } from '../../bridge/contract.ts';
import { fetchAnswer } from '../http/fetch-answer.ts';
import type { Place } from './thread-messages.ts';

const limits = HttpLimits({ connect: 20_000, silence: 30_000 });
/** Far more than any geo data; an endless answer would otherwise fill the memory. */
const mostBytes = 256 * 1024 * 1024;

export interface Download {
  content: Buffer;
  headers: ReadonlyMap<string, string>;
}

export async function download(url: string, userAgent: string, place: Place): Promise<Download> {
  const request = HttpRequest({ url, limits, headers: userAgent ? [['User-Agent', userAgent]] : [] });
  const stop = new AbortController();
  try {
    const { head, body } = await fetchAnswer(request, { ...place, signal: stop.signal });
    if (head.status >= 300) throw new Error(`${serverOf(head)} answered with status ${head.status}`);
    const pieces: Uint8Array[] = [];
    let size = 0;
    for await (const piece of body) {
      size += piece.length;
      if (size > mostBytes) throw new Error(`${serverOf(head)} sends too much`);
      pieces.push(piece);
    }
    return { content: Buffer.concat(pieces), headers: new Map(head.headers) };
  } finally {
    stop.abort();
  }
}

/** The rest of an address may hold a secret. */
const serverOf = ({ url }: HttpHead) => new URL(url).hostname;
