/** An ordinary subscription URL, for trying the base app without a provider. */
import { createServer } from 'node:http';
import { writeYaml } from '../values/yaml.ts';
import { gigabyte } from './data.ts';
import { delayTestUrl, groupsOf, proxiesOf, startLines, type Line } from './lines.ts';
import { listenNear } from './listen.ts';

/**
 * The handler compares the whole request URL with this, so a query string leads to 404.
 */
const path = '/subscription';

/** Uses `firstPort` and the two after it, so that a stored profile still works after a restart. */
export async function startPlainSubscription(firstPort: number): Promise<{ url: string; stop(): void }> {
  const lines = await startLines(['Sample HTTP', 'Sample SOCKS5'], firstPort && firstPort + 1);
  const site = createServer((request, response) => {
    // Reject unexpected Host headers (DNS rebinding).
    if (`http://${request.headers.host}` !== origin) response.writeHead(403).end();
    else if (request.url !== path) response.writeHead(404).end();
    else response.writeHead(200, headers()).end(writeYaml(profile(lines)));
  });
  // Known only after listening, since a taken port is replaced by another. The handler above reads
  // it when a request arrives.
  const origin = `http://127.0.0.1:${await listenNear(site, firstPort)}`;
  return {
    url: origin + path,
    // The lines have servers of their own, which would go on listening if only the site were
    // closed.
    stop() {
      site.close();
      for (const line of lines) line.stop();
    },
  };
}

/**
 * Computed for each response, so the expiry stays a year ahead. The traffic is in bytes: 8 of 100
 * GB are used.
 */
function headers(): Record<string, string> {
  const inAYear = Math.round(Date.now() / 1000) + 365 * 24 * 3600;
  return {
    'Content-Type': 'text/yaml; charset=utf-8',
    'Content-Disposition': "attachment; filename*=UTF-8''Sample",
    'Subscription-Userinfo': `upload=${gigabyte}; download=${7 * gigabyte}; total=${100 * gigabyte}; expire=${inAYear}`,
  };
}

/**
 * Rules refer to groups by name, so a renamed group must change in both places. The first rule
 * that fits wins: `example.org` goes to News, and `MATCH` takes the rest and must stay last.
 */
function profile(lines: readonly Line[]) {
  const names = lines.map(({ name }) => name);
  return {
    proxies: proxiesOf(lines),
    'proxy-groups': [
      ...groupsOf(lines, { select: 'Proxy', fastest: 'Fastest', fallback: 'First available' }),
      { name: 'News', type: 'select', proxies: ['Proxy', ...names, 'DIRECT'], url: delayTestUrl },
    ],
    rules: [
      'DOMAIN-SUFFIX,example.org,News',
      'DOMAIN-KEYWORD,news,News',
      'DOMAIN,ads.example.com,REJECT',
      'GEOIP,LAN,DIRECT,no-resolve',
      'MATCH,Proxy',
    ],
  };
}
