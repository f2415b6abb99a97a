/** Serves the geo data that the app copies into its home folder on first launch. */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Route } from './server.ts';

const names = ['GEOIP.metadb', 'GEOIP.dat', 'GEOSITE.dat', 'ASN.mmdb'];

export const geoDataRoutes: Readonly<Record<string, Route>> = Object.fromEntries(
  names.map((name): [string, Route] => [
    `/data/${name}`,
    async (_request, response) => void response.end(await readFile(join(import.meta.dirname, 'data', name))),
  ]),
);
