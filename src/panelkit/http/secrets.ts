/** Keeps tokens, passwords and subscription URLs out of log lines, messages and crash reports. */
import { redactUrls } from '../../common/http/url.ts';
import { isObject } from './json.ts';

const secretKey = /token|auth_data|password|subscribe_url|uuid|secret/i;
const urlPattern = /\bhttps?:\/\/[^\s"'<>]+/gi;
/** Matches a query, credentials, or a path segment that looks like a token. */
const seemsSecret = /[?@]|\/(?=[\w~-]*\d)[\w~-]{16,}/;

export class Secrets {
  readonly #known: Set<string>;
  constructor(known: Iterable<string> = []) {
    this.#known = new Set(known);
  }

  /** Remembers the secrets in a request or response body, recognized by field name. */
  learn(json: unknown): void {
    if (!isObject(json)) return;
    for (const [key, value] of Object.entries(json))
      if (secretKey.test(key) && typeof value === 'string' && value.length >= 8)
        this.#known.add(value.replace(/^Bearer /, ''));
  }

  /** A copy that also knows the secrets of this value. */
  with(json: unknown): Secrets {
    const more = new Secrets(this.#known);
    more.learn(json);
    return more;
  }

  /** Masks known secrets in a string, and cuts URLs that seem to hold one down to scheme and host. */
  hide(text: string): string {
    let hidden = text;
    for (const secret of this.#known) hidden = hidden.replaceAll(secret, '…');
    return hidden.replace(urlPattern, (found) => (seemsSecret.test(found) ? redactUrls(found) : found));
  }

  /** Returns a copy of a JSON value with its secrets masked. */
  mask(json: unknown): unknown {
    if (typeof json === 'string') return this.hide(json);
    if (Array.isArray(json)) return json.map((each) => this.mask(each));
    if (!isObject(json)) return json;
    return Object.fromEntries(
      Object.entries(json).map(([key, value]) => {
        const isSecret = typeof value === 'string' && secretKey.test(key);
        return [key, isSecret ? '…' : this.mask(value)];
      }),
    );
  }
}
