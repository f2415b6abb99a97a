/** HTTP authentication: Digest if the server offers it, otherwise Basic. */
import { md5 } from '@noble/hashes/legacy.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';

/**
 * The scheme and the parameter names are in lower case, and quoted values are already unescaped,
 * as chooseChallenge stores them.
 */
export interface Challenge {
  scheme: string;
  parameters: ReadonlyMap<string, string>;
}
interface Login {
  user: string;
  password: string;
}
interface Request {
  method: string;
  url: string;
}

const hashes = { MD5: md5, 'SHA-256': sha256 };
/**
 * Without an algorithm the challenge means MD5, and "SHA-256-sess" finds the same hash as
 * "SHA-256". An unknown name gives undefined, which makes chooseChallenge pass over that
 * challenge.
 */
const hashFor = ({ parameters }: Challenge) =>
  hashes[(parameters.get('algorithm') ?? 'MD5').toUpperCase().replace(/-SESS$/, '') as keyof typeof hashes];

/** The best supported challenge. One header may hold several. */
export function chooseChallenge(headers: readonly string[]): Challenge | null {
  const challenges: { scheme: string; parameters: Map<string, string> }[] = [];
  // Matches either name=value or a bare word, which is a scheme. The quoted form comes first, so a
  // comma inside quotes does not split the value: `Digest realm="a, b", qop=auth, Basic realm="c"`
  // gives two challenges.
  const parts = /([\w-]+)\s*=\s*(?:"((?:\\.|[^"\\])*)"|([^\s,]*))|([\w-]+)/g;
  for (const [, name, quoted, plain, scheme] of headers.join(', ').matchAll(parts))
    if (scheme) challenges.push({ scheme: scheme.toLowerCase(), parameters: new Map() });
    else challenges.at(-1)?.parameters.set(name!.toLowerCase(), quoted?.replace(/\\(.)/g, '$1') ?? plain!);
  // A digest with an unsupported hash is skipped, so a later digest or Basic can still be chosen.
  return (
    challenges.find((challenge) => challenge.scheme === 'digest' && hashFor(challenge)) ??
    challenges.find(({ scheme }) => scheme === 'basic') ??
    null
  );
}

/** The Authorization header. `count` is the number of uses of this challenge, including this one. */
export const authorization = (challenge: Challenge, login: Login, request: Request, count: number): string =>
  challenge.scheme === 'basic'
    ? `Basic ${btoa(inBytes(`${login.user}:${login.password}`))}`
    : digest(challenge, login, request, count);

function digest(challenge: Challenge, { user, password }: Login, { method, url }: Request, count: number) {
  const { parameters } = challenge;
  const hash = (...parts: string[]) => bytesToHex(hashFor(challenge)(utf8ToBytes(parts.join(':'))));
  const given = (name: string) => parameters.get(name) ?? '';
  const { pathname, search } = new URL(url);
  const uri = pathname + search;
  // Eight hexadecimal digits: the tenth use is sent as 0000000a. The hash below must contain the
  // same text as the header.
  const nc = count.toString(16).padStart(8, '0');
  const cnonce = bytesToHex(crypto.getRandomValues(new Uint8Array(16)));
  // The server may offer a list, such as "auth,auth-int". Without "auth", the hash leaves out the
  // count, cnonce and qop.
  const hasQop = given('qop')
    .split(/\s*,\s*/)
    .includes('auth');

  const account = hash(user, given('realm'), password);
  const isSession = /-sess$/i.test(given('algorithm'));
  // For a -sess algorithm, the account hash is hashed again with both nonces, so the server needs
  // the cnonce even without qop.
  const secret = isSession ? hash(account, given('nonce'), cnonce) : account;
  const qop = hasQop ? [nc, cnonce, 'auth'] : [];
  const response = hash(secret, given('nonce'), ...qop, hash(method, uri));

  // The hashes above use the raw values; escaping is applied only to the header text.
  const quoted = { username: user, realm: given('realm'), nonce: given('nonce'), uri, response };
  const optional = ['opaque'].filter((name) => parameters.has(name)).map((name) => [name, given(name)]);
  return `Digest ${[
    ...[...Object.entries(quoted), ...optional].map(([name, value]) => `${name}=${inQuotes(value!)}`),
    ...(parameters.has('algorithm') ? [`algorithm=${given('algorithm')}`] : []),
    ...(hasQop || isSession ? [`cnonce="${cnonce}"`] : []),
    ...(hasQop ? ['qop=auth', `nc=${nc}`] : []),
  ].join(', ')}`;
}

/**
 * Escapes before encoding, so a user named a"b is sent as "a\"b".
 */
const inQuotes = (value: string) => `"${inBytes(value.replace(/["\\]/g, '\\$&'))}"`;
/** Header values are byte strings, so encode as UTF-8 with one character per byte. */
const inBytes = (value: string) => String.fromCharCode(...utf8ToBytes(value));
