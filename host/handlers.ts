/** How the host's services are written: one function for each call of the contract, which gets checked arguments. */
import {
  BridgeError,
  type Answer,
  type CallName,
  type EventName,
  type Events,
  type Part,
  type Received,
  type StreamName,
} from '../bridge/contract.ts';
import type { PhoneFile } from './phone/phone-file.ts';

/** A streamed answer gets a signal, which is aborted when the caller no longer wants the rest. */
export type Handlers = {
  [C in CallName]: C extends StreamName
    ? (...args: [...Received<C>, AbortSignal]) => AsyncIterable<Part<C>>
    : (...args: Received<C>) => Answer<C> | Promise<Answer<C>>;
};

/** What every service knows of the pretended phone it belongs to. */
export interface Phone {
  /** Holds the home folder, `phone.json` and the secrets. */
  folder: string;
  /** The app's home folder. */
  home: string;
  /** What kind of phone this is. */
  file: PhoneFile;
  /** Origin of the host's own server. */
  address(): string;
  /** Sends an event to the page, if one is open. */
  send<E extends EventName>(event: E, data: Events[E]): void;
}

/** Gives an error of Node's file and network functions the name that callers ask for. */
export function bridgeError(error: unknown): BridgeError {
  if (error instanceof BridgeError) return error;
  const { code, message } = error as NodeJS.ErrnoException;
  if (code === 'ENOSPC') return new BridgeError('no-space', 'The disk is full');
  return new BridgeError('failed', message ?? String(error));
}
