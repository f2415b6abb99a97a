/** A call with a streamed response, with backpressure. */
import type { Part, StreamName } from './contract.ts';
import type { HostConnection } from './host-connection.ts';

/** Resolves with the first part; the others follow when they are read. */
export async function streamCall<C extends StreamName>(
  connection: HostConnection,
  name: C,
  args: unknown[],
  signal?: AbortSignal,
) {
  const stop = new AbortController();
  const ended = signal ? AbortSignal.any([signal, stop.signal]) : stop.signal;
  // Parts received but not yet read. They are handed out in order of arrival, also after the call
  // has ended.
  const parts: Part<C>[] = [];
  let wake = () => {};
  let outcome: { error?: unknown } | null = null;
  const settle = (result: { error?: unknown }) => {
    outcome = result;
    wake();
  };
  const { id, result } = connection.call(name, args, ended, (part) => {
    parts.push(part as Part<C>);
    wake();
  });
  result.then(
    () => settle({}),
    (error: unknown) => settle({ error }),
  );
  const next = async (): Promise<Part<C> | undefined> => {
    // The check and the new `wake` run in one synchronous step, so no part can arrive unnoticed
    // between them.
    while (parts.length === 0 && !outcome) await new Promise<void>((resolve) => (wake = resolve));
    if (parts.length > 0) {
      // Each part read while the call runs asks the host for more. After the end nothing is left
      // to ask for.
      if (!outcome) connection.more(id);
      return parts.shift();
    }
    const { error } = outcome as unknown as { error?: unknown };
    if (error) throw error;
    return undefined;
  };
  const first = await next();
  const rest = new ReadableStream<Part<C>>(
    {
      // With a high-water mark of 0, this runs only when a reader is waiting, so unread parts send
      // no request for more.
      async pull(controller) {
        const part = await next();
        if (part === undefined) controller.close();
        else controller.enqueue(part);
      },
      cancel: () => stop.abort(),
    },
    { highWaterMark: 0 },
  );
  return { first, rest };
}
