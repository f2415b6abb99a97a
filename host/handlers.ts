/**
 * Types for the host's services: one handler per call of the contract, which receives validated arguments.
 */
import {
  BridgeError,
  type CallResult,
  type CallName,
  type EventName,
  type Events,
  type Part,
  type Received,
  type StreamName,
} from '../bridge/contract.ts';
import type { PhoneFile } from './phone/phone-file.ts';

/** A streaming handler also receives a signal, which is aborted when the caller cancels. */
export type Handlers = {
  [C in CallName]: C extends StreamName
    ? (...args: [...Received<C>, AbortSignal]) => AsyncIterable<Part<C>>
    : (...args: Received<C>) => CallResult<C> | Promise<CallResult<C>>;
};

/** The simulated device, as passed to every service. */
export interface Device {
  /** The data folder, which contains the home folder, `phone.json` and the secrets. */
  folder: string;
  /** The app's home folder. */
  home: string;
  /** The device's properties. */
  file: PhoneFile;
  /** Origin of the host's own server. */
  address(): string;
  /** Sends an event to the page, if one is open. */
  send<E extends EventName>(event: E, data: Events[E]): void;
}

/** Converts any error to a `BridgeError` with a code that callers can check. */
export function bridgeError(error: unknown): BridgeError {
  if (error instanceof BridgeError) return error;
  const { code, message } = error as NodeJS.ErrnoException;
  if (code === 'ENOSPC') return new BridgeError('no-space', 'The disk is full');
  return new BridgeError('failed', message ?? String(error));
}
