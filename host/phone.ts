/** The pretended phone. */
import { BridgeError } from '../bridge/contract.ts';
import type { Handlers, Phone } from './handlers.ts';

type PhoneCalls = Pick<
  Handlers,
  | 'channel.invoke'
  | 'phone.open'
  | 'phone.connections'
  | 'phone.interfaces'
  | 'phone.saveFile'
  | 'phone.takeLink'
>;

export function phoneService(_phone: Phone): { calls: PhoneCalls; stop(): Promise<void> } {
  // Throws at once instead of returning a rejected promise. As it never returns, its type fits the
  // signature of each call.
  const missing = () => {
    throw new BridgeError('not-implemented', 'Not implemented');
  };
  // Only `phone.takeLink` has an answer: null, so that asking for a link does not fail.
  const calls: PhoneCalls = {
    'channel.invoke': missing,
    'phone.open': missing,
    'phone.connections': missing,
    'phone.interfaces': missing,
    'phone.saveFile': missing,
    'phone.takeLink': () => null,
  };
  return { calls, stop: async () => {} };
}
