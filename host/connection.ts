/** One WebSocket of a page or worker: reads its calls, checks their arguments, runs them and sends the answers. */
import type { WebSocket } from 'ws';
import { decode, encode } from '../bridge/codec.ts';
import { BridgeError, calls, type CallName } from '../bridge/contract.ts';
import { bridgeError, type Handlers } from './handlers.ts';

/** Parts of one streamed answer that may be on their way before the caller has read the first of them. */
const partsAhead = 16;

interface Running {
  stop: AbortController;
  /** Parts that may still be sent. */
  credit: number;
  wake(): void;
}

export function serveConnection(socket: WebSocket, handlers: Handlers): void {
  const running = new Map<number, Running>();
  const send = (message: object) => {
    if (socket.readyState === socket.OPEN) socket.send(encode(message));
  };

  socket.on('message', (data: Buffer, isBinary) => {
    const message = read(isBinary ? data : data.toString());
    if (!message) return socket.close(1007, 'Not a message of this bridge');
    const { id } = message;
    const known = running.get(id);
    if (message.cancel) known?.stop.abort();
    else if (message.more && known) {
      known.credit += message.more;
      known.wake();
    } else if (message.call !== undefined && !known) void run(id, message.call, message.args);
  });
  socket.on('close', () => {
    for (const call of running.values()) call.stop.abort();
  });
  // The close event follows.
  socket.on('error', () => {});

  async function run(id: number, name: string, args: unknown): Promise<void> {
    const call: Running = { stop: new AbortController(), credit: partsAhead, wake: () => {} };
    const { signal } = call.stop;
    signal.addEventListener('abort', () => call.wake());
    running.set(id, call);
    try {
      const handler = handlers[name as CallName] as (...args: unknown[]) => unknown;
      const result = handler(...checkedArguments(name, args), signal);
      if (isStream(result)) {
        for await (const part of result) {
          while (call.credit <= 0 && !signal.aborted)
            await new Promise<void>((resolve) => (call.wake = resolve));
          if (signal.aborted) break;
          call.credit--;
          send({ id, part });
        }
        send({ id, ok: null });
      } else send({ id, ok: (await result) ?? null });
    } catch (error) {
      const { code, message } = bridgeError(error);
      send({ id, error: { code, message } });
    } finally {
      running.delete(id);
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

/** Whatever arrives is read by the declared kinds; a wrong shape is refused by name. */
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

const isStream = (value: unknown): value is AsyncIterable<unknown> =>
  typeof value === 'object' && value !== null && Symbol.asyncIterator in value;
