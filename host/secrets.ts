/** The phone's secure storage. */
import { BridgeError } from '../bridge/contract.ts';
import type { Handlers, Phone } from './handlers.ts';

export function secretCalls(_phone: Phone): Pick<Handlers, 'secret.read' | 'secret.write'> {
  const missing = () => {
    throw new BridgeError('not-implemented', 'Secrets come next');
  };
  return { 'secret.read': missing, 'secret.write': missing };
}
