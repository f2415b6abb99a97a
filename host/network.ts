/** Identifies the computer's network, whose addresses and connections are of no use in another one. */
import { networkInterfaces } from 'node:os';

export const currentNetwork = (): string => JSON.stringify(networkInterfaces());
