import type { Metadata } from '../../models/connections.ts';

/** Where a connection leads: tcp://site.test/192.0.2.1:443. */
export const destinationText = ({ network, host, destinationIP, destinationPort }: Metadata): string =>
  `${network}://${[host, destinationIP].filter(Boolean).join('/')}:${destinationPort}`;

/** The app or program that made it. */
export const processText = ({ process, uid }: Metadata): string => (uid ? `${process}(${uid})` : process);
