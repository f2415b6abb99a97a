/** The two encrypted documents that a provider's server produces: the bootstrap document and the subscription. */
import { createCipheriv, randomBytes } from 'node:crypto';
import { writeYaml } from '../values/yaml.ts';
import { gigabyte, now, type Account, type PanelData } from './data.ts';
import { groupsOf, proxiesOf, type Line } from './lines.ts';
import { Reply, type Routes } from './route.ts';

export const bootstrapPath = '/bootstrap.json';

/** AES-256-GCM as base64 of nonce, ciphertext and tag. The label is authenticated, so documents cannot be swapped. */
function seal(key: string, label: string, plain: string) {
  // Fresh for each document, because GCM loses its protection when a nonce is used twice with one
  // key.
  const nonce = randomBytes(12);
  const cipher = createCipheriv('aes-256-gcm', Buffer.from(key, 'base64'), nonce).setAAD(Buffer.from(label));
  // The elements are evaluated in order, and the tag exists only after `final()`. The nonce adds
  // 12 bytes and the tag 16, so 100 bytes of text become 128 before base64.
  const sealed = Buffer.concat([nonce, cipher.update(plain), cipher.final(), cipher.getAuthTag()]);
  return { schema_version: 1, encrypted: sealed.toString('base64') };
}

type Endpoint = string | { url: string; region: 'cn' | 'overseas' };

interface Endpoints {
  api: readonly Endpoint[];
  subscription?: readonly Endpoint[];
  next?: readonly string[];
}

/**
 * Without a `subscription` list, the API endpoints serve for both.
 */
export function bootstrapDocument(key: string, { api, subscription = api, next = [] }: Endpoints) {
  const payload = { api_endpoints: api, subscription_endpoints: subscription, next_bootstrap_urls: next };
  return seal(key, 'lumvane-bootstrap-1', JSON.stringify(payload));
}

export const subscriptionDocument = (key: string, profile: string) =>
  seal(key, 'lumvane-subscription-1', profile);

export const documentRoutes: Routes = {
  [`GET ${bootstrapPath}`]: ({ data, url }) => new Reply(bootstrapDocument(data.key, { api: [url] })),
  'GET /s/encrypted/*'({ data, lines, parameter }) {
    const account = data.accounts.find(({ subscribeToken }) => subscribeToken === parameter);
    // A refusal is sent as plain JSON with status 403; only the profile itself is encrypted.
    const rejection = rejectionOf(data, account);
    if (rejection) return new Reply(rejection, 403);
    return new Reply(subscriptionDocument(data.key, writeYaml(profile(lines))));
  },
};

/**
 * Returns the first reason that applies, or null if the account may have the profile. The plan has
 * to be found before the traffic check, which needs its limit.
 */
function rejectionOf({ plans }: PanelData, account: Account | undefined) {
  if (!account) return { code: 40301, message: 'Unknown token' };
  const plan = plans.find(({ id }) => id === account.planId);
  if (!plan) return { code: 40305, message: 'No active plan' };
  // Null means that the plan does not expire. The second of `expiredAt` already counts as expired.
  if (account.expiredAt !== null && account.expiredAt <= now())
    return { code: 40304, message: 'The plan has expired' };
  // Reaching the limit exactly is enough: with 100 GB, an upload of 1 and a download of 7 pass, 40
  // and 60 do not.
  if (account.upload + account.download >= plan.gigabytes * gigabyte)
    return { code: 40307, message: 'The traffic is used up' };
  return null;
}

/**
 * The last rule names the `select` group, so the two strings must stay equal. `MATCH` takes
 * whatever is left and has to come last.
 */
function profile(lines: readonly Line[]) {
  return {
    proxies: proxiesOf(lines),
    'proxy-groups': groupsOf(lines, { select: '节点选择', fastest: '自动选择', fallback: '故障转移' }),
    rules: ['GEOIP,LAN,DIRECT,no-resolve', 'MATCH,节点选择'],
  };
}
