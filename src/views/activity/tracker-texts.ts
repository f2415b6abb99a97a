import type { Metadata } from '../../models/connections.ts';

/** Formats the destination of a connection: tcp://site.test/192.0.2.1:443. */
export const destinationText = ({ network, host, destinationIP, destinationPort }: Metadata): string =>
  `${network}://${[host, destinationIP].filter(Boolean).join('/')}:${destinationPort}`;

/** Formats the app or process that opened the connection. */
export const processText = ({ process, uid }: Metadata): string => (uid ? `${process}(${uid})` : process);
