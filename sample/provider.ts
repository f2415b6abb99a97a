/** The sample provider as `npm start` runs it, and the brand that points the app at it. */
import { createServer, type IncomingMessage } from 'node:http';
import { join } from 'node:path';
import { crashReportDsn } from './crash-reports.ts';
import { openDataFile } from './data-file.ts';
import { emailCode } from './data.ts';
import { bootstrapDocument, bootstrapPath } from './documents.ts';
import { startLines } from './lines.ts';
import { listenNear } from './listen.ts';
import { Rejection, type Provider } from './route.ts';
import { receive, respond, send } from './server.ts';

export const lineNames = ['🇭🇰 香港 HTTP', '🇯🇵 日本 SOCKS5'] as const;

/** The values that a real brand has in its `brand.env`. */
export const brandOf = ({ url, data }: Pick<Provider, 'url' | 'data'>) => ({
  SHELL_ENABLED: 'true',
  BRAND_NAME: 'Varnel',
  FLAVOR_ID: 'sample',
  API_URL: url,
  SUBSCRIPTION_URL: url,
  BOOTSTRAP_URLS: url + bootstrapPath,
  BOOTSTRAP_KEY: data.key,
  CRISP_WEBSITE_ID: '00000000-0000-4000-8000-000000000000',
  SENTRY_DSN: crashReportDsn(url),
  SDK_LOGGING: 'false',
});

/** Uses `firstPort` and the two after it, so that the app's stored profile still works after a restart. */
export async function startProvider(folder: string, firstPort: number) {
  const { data, save } = await openDataFile(join(folder, 'provider.json'));
  const lines = await startLines(lineNames, firstPort && firstPort + 1);
  const server = createServer((request, response) => {
    void handle(request)
      .catch((error: unknown) => new Rejection(String(error), 500).reply)
      .then((reply) => send(response, reply));
  });
  const url = `http://127.0.0.1:${await listenNear(server, firstPort)}`;
  const provider: Provider = { data, url, lines, log: console.log };

  async function handle(request: IncomingMessage) {
    // Reject unexpected Host headers (DNS rebinding).
    if (`http://${request.headers.host}` !== url) return new Rejection('Forbidden', 403).reply;
    const reply = respond(provider, await receive(request));
    // A change is on the disk before the client learns of it.
    await save();
    return reply;
  }

  const { email, password } = data.accounts[0] ?? {};
  return {
    brand: brandOf(provider),
    fallbackDocument: JSON.stringify(bootstrapDocument(data.key, { api: [url] })),
    greeting: [
      `Sample provider: ${url}`,
      `  Account with a plan: ${email}, password: ${password}`,
      `  E-mail code for registering and for resetting a password: ${emailCode}`,
    ].join('\n'),
    stop() {
      server.close();
      for (const line of lines) line.stop();
    },
  };
}
