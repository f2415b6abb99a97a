/** Serves one WebSocket of a page or worker: validates its calls, runs them and sends the responses. */
import type { WebSocket } from 'ws';
import { decode, encode } from '../bridge/codec.ts';
import { BridgeError, calls, changesData, streamed, type CallName } from '../bridge/contract.ts';
import { bridgeError, type Handlers } from './handlers.ts';

/** Flow-control window: how many parts of a streamed response may be sent ahead of the reader. */
const partsAhead = 16;

/** A streamed response in flight. */
interface Stream {
  stop: AbortController;
  /** Parts that may still be sent. */
  credit: number;
  wake(): void;
}

/** What happens around each call that may change the stored data. */
interface Changes {
  /** Throws if this page may not change anything. */
  before?: (() => void) | undefined;
  after: () => void;
}

export function serveConnection(socket: WebSocket, handlers: Handlers, changes: Changes): void {
  const streams = new Map<number, Stream>();
  const send = (message: object) => {
    if (socket.readyState === socket.OPEN) socket.send(encode(message));
  };

  socket.on('message', (data: Buffer, isBinary) => {
    const message = read(isBinary ? data : data.toString());
    if (!message) return socket.close(1007, 'Not a message of this bridge');
    const { id, call } = message;
    const stream = streams.get(id);
    if (call !== undefined) void run(id, call, message.args);
    else if (message.cancel) stream?.stop.abort();
    else if (message.more && stream) {
      stream.credit += message.more;
      stream.wake();
    }
  });
  socket.on('close', () => {
    for (const { stop } of streams.values()) stop.abort();
  });
  // The close event follows.
  socket.on('error', () => {});

  async function run(id: number, name: string, args: unknown): Promise<void> {
    try {
      const checked = checkedArguments(name, args);
      const handler = handlers[name as CallName] as (...args: unknown[]) => unknown;
      const isChange = changesData(name as CallName, checked);
      if (isChange) changes.before?.();
      const ok = name in streamed ? await sendParts(id, handler, checked) : await handler(...checked);
      if (isChange) changes.after();
      send({ id, ok: ok ?? null });
    } catch (error) {
      const { code, message } = bridgeError(error);
      send({ id, error: { code, message } });
    }
  }

  /** Sends no faster than the caller reads. */
  async function sendParts(id: number, handler: (...args: unknown[]) => unknown, args: unknown[]) {
    const stream: Stream = { stop: new AbortController(), credit: partsAhead, wake: () => {} };
    const { signal } = stream.stop;
    signal.addEventListener('abort', () => stream.wake());
    streams.set(id, stream);
    try {
      for await (const part of handler(...args, signal) as AsyncIterable<unknown>) {
        while (stream.credit <= 0 && !signal.aborted)
          await new Promise<void>((resolve) => (stream.wake = resolve));
        if (signal.aborted) return;
        stream.credit--;
        send({ id, part });
      }
    } finally {
      streams.delete(id);
    }
  }
}

interface Message {
  id: number;
  call?: string;
  args?: unknown;
  cancel?: boolean;
  more?: number;
}

function read(data: string | Buffer): Message | null {
  try {
    const message = decode(data) as Message | null;
    return typeof message?.id === 'number' ? message : null;
  } catch {
    return null;
  }
}

/** Validates the arguments against the contract. The error names the call and the argument. */
function checkedArguments(name: string, args: unknown): unknown[] {
  if (!Object.hasOwn(calls, name)) throw new BridgeError('bad-argument', `There is no call ${name}`);
  const kinds = calls[name as CallName].args;
  if (!Array.isArray(args) || args.length > kinds.length)
    throw new BridgeError('bad-argument', `${name} takes ${kinds.length} arguments`);
  return kinds.map((kind, i) => {
    const value: unknown = args[i] ?? null;
    try {
      return value === null && kind.initial ? (kind.initial() as unknown) : (kind.read(value) as unknown);
    } catch (error) {
      throw new BridgeError('bad-argument', `${name}, argument ${i + 1}: ${(error as Error).message}`);
    }
  });
}
