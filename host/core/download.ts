/** Files that the core fetches for itself: provider lists and geo data. */
import { HttpTimeouts, HttpRequest, type HttpHead } from '../../bridge/contract.ts';
import { fetchResponse } from '../http/fetch-response.ts';
import type { Place } from './thread-messages.ts';

const timeouts = HttpTimeouts({ connect: 20_000, idle: 30_000 });
/** Far larger than any geo data; keeps an endless response from exhausting memory. */
const maxBytes = 256 * 1024 * 1024;

export interface Download {
  content: Buffer;
  headers: ReadonlyMap<string, string>;
}

export async function download(url: string, userAgent: string, place: Place): Promise<Download> {
  const request = HttpRequest({ url, timeouts, headers: userAgent ? [['User-Agent', userAgent]] : [] });
  const stop = new AbortController();
  try {
    const { head, body } = await fetchResponse(request, { ...place, signal: stop.signal });
    if (head.status >= 300) throw new Error(`${serverOf(head)} responded with status ${head.status}`);
    const chunks: Uint8Array[] = [];
    let size = 0;
    for await (const chunk of body) {
      size += chunk.length;
      if (size > maxBytes) throw new Error(`${serverOf(head)} sent too much data`);
      chunks.push(chunk);
    }
    return { content: Buffer.concat(chunks), headers: new Map(head.headers) };
  } finally {
    stop.abort();
  }
}

/** Only the host name, since the rest of the URL may contain a secret. */
const serverOf = ({ url }: HttpHead) => new URL(url).hostname;
