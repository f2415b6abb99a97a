/** Files that the core fetches for itself: provider lists and geo data. */

const patience = 60_000;

export interface Download {
  content: Buffer;
  headers: Headers;
}

/** Error messages name the server only, because the rest of an address may hold a secret. */
export async function download(url: string, userAgent: string): Promise<Download> {
  const { host, protocol } = new URL(url);
  if (protocol !== 'http:' && protocol !== 'https:')
    throw new Error(`${protocol} addresses cannot be downloaded`);
  const answer = await fetch(url, {
    headers: userAgent ? { 'User-Agent': userAgent } : {},
    signal: AbortSignal.timeout(patience),
  }).catch((error: Error) => {
    const cause = error.cause as NodeJS.ErrnoException | undefined;
    throw new Error(`${host} cannot be reached: ${cause?.code ?? error.message}`);
  });
  if (!answer.ok) throw new Error(`${host} answered with status ${answer.status}`);
  return { content: Buffer.from(await answer.arrayBuffer()), headers: answer.headers };
}
