/** A single-user WebDAV server. /moved redirects to /dav before authentication, /private after it. */
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { buffer } from 'node:stream/consumers';

/**
 * The comma in the realm, the list in qop and the trailing equals sign in opaque break a client
 * that splits the header at each such character.
 */
export const digestChallenge = 'Digest realm="a, b", nonce="n1", qop="auth-int, auth", opaque="o="';

interface Account {
  user: string;
  password: string;
}

export class DavServer {
  /** The WWW-Authenticate header. */
  challenge = digestChallenge;
  /** Rejects all uploads. */
  isFull = false;
  /**
   * Keyed by URL path. Folders made with MKCOL are entries too.
   */
  readonly files = new Map<string, Buffer>();
  /** Digest responses with a nonce count, which are accepted only once. */
  readonly #seen = new Set<string>();
  readonly #server = createServer((request, response) => {
    void this.#handle(request).then(([status, body]) => {
      if (status === 401) response.setHeader('WWW-Authenticate', this.challenge);
      // Swaps the first path segment only: /private/a becomes /dav/a.
      if (status === 307) response.setHeader('Location', request.url!.replace(/^\/\w+/, '/dav'));
      response.writeHead(status).end(body);
    });
  });

  constructor(readonly account: Account) {}

  /** Returns the server's URL. */
  async start(): Promise<string> {
    // Port 0 lets the system choose a free port, which is known once the server listens.
    this.#server.listen(0, '127.0.0.1');
    await once(this.#server, 'listening');
    return `http://127.0.0.1:${(this.#server.address() as AddressInfo).port}/dav`;
  }

  stop(): void {
    this.#server.close();
  }

  clear(): void {
    this.isFull = false;
    this.files.clear();
    this.#seen.clear();
  }

  /**
   * The order of the checks decides which status a request gets when several would fit.
   */
  async #handle(request: IncomingMessage): Promise<[status: number, body?: Buffer | undefined]> {
    const { method, url = '' } = request;
    const { files } = this;
    // Read before any answer, so a rejected upload is still received in full.
    const body = await buffer(request);
    if (url.startsWith('/moved/')) return [307];
    // Without a Digest header the URL counts as signed. A client that follows a redirect from
    // /private/a to /dav/a with its old header gets 400, as that header still names /private/a.
    const [, signedUrl = url] = / uri="(.*?)"/.exec(request.headers.authorization ?? '') ?? [];
    if (signedUrl !== url) return [400];
    if (!this.#isAllowed(request)) return [401];
    if (url.startsWith('/private/')) return [307];
    if (method === 'OPTIONS') return [url === '/dav/' ? 200 : 404];
    if (method === 'GET') return files.has(url) ? [200, files.get(url)] : [404];
    if (method === 'MKCOL' && files.has(url)) return [405];
    // The folder has to be created first. This comes before the check for space, so a missing
    // folder gives 409 even when the server is full.
    if (method === 'PUT' && !files.has('/dav/Lumvane/')) return [409];
    if (method === 'PUT' && this.isFull) return [507];
    // MKCOL ends here as well, which creates the entry that the check for PUT looks for.
    files.set(url, body);
    return [201];
  }

  #isAllowed({ headers, method, url }: IncomingMessage): boolean {
    const { user, password } = this.account;
    // Node decodes headers as Latin-1. Going back to the bytes and reading them as UTF-8 restores
    // names such as "ü".
    const given = Buffer.from(headers.authorization ?? '', 'latin1').toString();
    if (given === '' || this.#seen.has(given)) return false;
    if (given.startsWith('Basic ')) {
      const offersDigest = this.challenge.includes('Digest');
      return !offersDigest && Buffer.from(given.slice(6), 'base64').toString() === `${user}:${password}`;
    }
    // Remembered before it is verified, so a wrong response cannot be repeated either.
    if (given.includes('nc=')) this.#seen.add(given);
    // Quoted values may hold commas and escaped quotes; plain ones, such as nc, end at a comma or
    // space.
    const fields = [...given.matchAll(/(\w+)=(?:"((?:\\.|[^"\\])*)"|([^\s,]+))/g)];
    const field = new Map(
      fields.map(([, name, quoted, plain]) => [name, quoted?.replace(/\\(.)/g, '$1') ?? plain]),
    );
    const [nonce, nc, cnonce, qop] = ['nonce', 'nc', 'cnonce', 'qop'].map((name) => field.get(name));
    const algorithm = field.get('algorithm') ?? 'MD5';
    const hash = (text: string) =>
      createHash(algorithm.startsWith('SHA') ? 'sha256' : 'md5')
        .update(text)
        .digest('hex');
    let secret = hash(`${user}:${field.get('realm')}:${password}`);
    // The session variants hash the secret again with both nonces.
    if (algorithm.endsWith('-sess')) secret = hash(`${secret}:${nonce}:${cnonce}`);
    // Without qop the older form applies, which leaves out the count and the client's nonce.
    const counted = qop ? `:${nc}:${cnonce}:${qop}` : '';
    const wanted = hash(`${secret}:${nonce}${counted}:${hash(`${method}:${url}`)}`);
    return field.get('username') === user && field.get('uri') === url && field.get('response') === wanted;
  }
}
