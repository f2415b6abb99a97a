/**
 * Everything that page and host say to each other. The types of both ends and the host's check of each argument follow
 * from these declarations.
 */
import {
  bool,
  fail,
  int,
  json,
  kind,
  list,
  map,
  record,
  text,
  type Kind,
  type Of,
} from '../values/record.ts';

export const bytes = kind<Uint8Array>({
  read: (value) => (value instanceof Uint8Array ? value : fail('bytes', value)),
  write: (value) => value,
  text: (value) => `${value.length} bytes`,
});

const textOrBytes = kind<string | Uint8Array>({
  read: (value) =>
    typeof value === 'string' || value instanceof Uint8Array ? value : fail('a text or bytes', value),
  write: (value) => value,
  text: (value) => `${value.length}`,
});

/** One SQL statement; its values are bound, never written into the text. */
export const Statement = record('Statement', { sql: text, values: list(json).or([]) });
export type Statement = Of<typeof Statement>;

/** Milliseconds; 0 for no limit. Silence is the longest time without a byte of the answer. */
export const HttpLimits = record('HttpLimits', {
  connect: int.or(0),
  send: int.or(0),
  silence: int.or(0),
});
export type HttpLimits = Of<typeof HttpLimits>;

export const HttpRequest = record('HttpRequest', {
  method: text.or('GET'),
  url: text,
  /** Names and values in order; a name may stand more than once. */
  headers: list(list(text)).or([]),
  body: textOrBytes.or(null),
  /** In place of a body: a file of the home folder, which is sent piece by piece. */
  bodyFile: text.or(null),
  /** Address of an HTTP proxy, for example http://127.0.0.1:7890. */
  proxy: text.or(null),
  limits: HttpLimits.or(HttpLimits()),
  followRedirects: bool.or(true),
});
export type HttpRequest = Of<typeof HttpRequest>;

/** The first part of an answer; all others are pieces of the body. */
export interface HttpHead {
  status: number;
  /** After redirects. */
  url: string;
  headers: [name: string, value: string][];
}

export interface FileStat {
  size: number;
  /** Milliseconds since 1970. */
  modified: number;
  isFolder: boolean;
}

export interface NetworkInterface {
  name: string;
  address: string;
  family: 'IPv4' | 'IPv6';
  isInternal: boolean;
}

// oxlint-disable-next-line typescript/no-unnecessary-type-parameters -- the answer's type is only for the compiler
const call = <const A extends readonly Kind<any, boolean>[]>(...args: A) => ({
  answers: <R>() => ({ args }) as { args: A; answer?: R; part?: never },
  /** Answers in parts, each handed over when the caller asks for it. */
  streams: <P>() => ({ args }) as { args: A; answer?: null; part?: P },
});

/** Paths are absolute or begin at the home folder, and never lead out of it. */
export const calls = {
  'channel.invoke': call(text, text, json.or(null)).answers<unknown>(),

  /** Nothing for a missing file. `start` and `length` cut a piece out of it. */
  'file.read': call(text, int.or(0), int.or(null)).answers<Uint8Array | null>(),
  'file.readText': call(text).answers<string | null>(),
  /** Replaces the whole file in one step, and makes its folder. */
  'file.write': call(text, textOrBytes).answers<null>(),
  /** Adds to the end of a file that nobody else reads yet. */
  'file.append': call(text, bytes).answers<null>(),
  'file.stat': call(text).answers<FileStat | null>(),
  /** The names in a folder, sorted; none for a missing folder. */
  'file.list': call(text).answers<string[]>(),
  /** Replaces the target in one step. False, and nothing done, when there is no such file. */
  'file.move': call(text, text).answers<boolean>(),
  'file.copy': call(text, text).answers<boolean>(),
  /** Deletes a file, or a folder with all it holds. What is missing counts as deleted. */
  'file.delete': call(text).answers<null>(),

  /** Runs all statements of one database file in one transaction and answers the rows of each, as lists of values. */
  'sql.run': call(text, list(Statement)).answers<unknown[][][]>(),
  /** A consistent copy of a database that may be in use. */
  'sql.copy': call(text, text).answers<null>(),
  /** Closes a database, so that its file can be replaced or deleted. The next statement opens it again. */
  'sql.close': call(text).answers<null>(),

  'http.fetch': call(HttpRequest).streams<HttpHead | Uint8Array>(),

  'preferences.read': call().answers<Record<string, unknown>>(),
  /** Changes the given keys in one step; null removes one. */
  'preferences.write': call(map(json)).answers<null>(),
  /** Removes the whole store, also one that cannot be read. */
  'preferences.clear': call().answers<null>(),
  /** Secrets are kept encrypted and outside the home folder, so that no backup holds them. */
  'secret.read': call(text).answers<string | null>(),
  'secret.write': call(text, text.or(null)).answers<null>(),
  /** Deletes all secrets. */
  'secret.clear': call().answers<null>(),

  /** Opens an address in the program that the user has for it. The flag admits the schemes of payment apps. */
  'phone.open': call(text, bool.or(false)).answers<boolean>(),
  /** The kinds of network in use: wifi, mobile, ethernet, vpn, other. */
  'phone.connections': call().answers<string[]>(),
  'phone.interfaces': call().answers<NetworkInterface[]>(),
  /** Puts a file of the home folder into the user's download folder. Answers its path, or nothing when refused. */
  'phone.saveFile': call(text, text).answers<string | null>(),
  /** The latest link that opened the app, once. */
  'phone.takeLink': call().answers<string | null>(),
};

export interface Events {
  /** What the phone calls in the app. */
  'channel.event': { channel: string; method: string; argument: unknown };
  /** The kinds of network in use have changed. */
  'phone.connections': string[];
  /** A link waits for `phone.takeLink`. */
  'phone.link': null;
}

export type Calls = typeof calls;
export type CallName = keyof Calls;
export type EventName = keyof Events;

type Values<A extends readonly Kind<any, boolean>[]> = { -readonly [I in keyof A]: Of<A[I]> };
/** Arguments at the end that have a default may be left out. */
type Given<A extends readonly unknown[], K extends readonly Kind<any, boolean>[]> = K extends readonly [
  ...infer Rest extends readonly Kind<any, boolean>[],
  Kind<any, true>,
]
  ? A | (A extends readonly [...infer Head, unknown] ? Given<Head, Rest> : never)
  : A;
export type Received<C extends CallName> = Values<Calls[C]['args']>;
export type Args<C extends CallName> = Given<Received<C>, Calls[C]['args']>;
export type Answer<C extends CallName> = Exclude<Calls[C]['answer'], undefined>;
export type Part<C extends CallName> = NonNullable<Calls[C]['part']>;
export type StreamName = { [C in CallName]: [Part<C>] extends [never] ? never : C }[CallName];
/** The calls that answer in parts. */
export const streamed: Readonly<Record<StreamName, true>> = { 'http.fetch': true };

export const chatChannel = 'com.tarnwell.brask/support_chat';

/** Close code by which the host says that another page has taken over. */
export const replacedCode = 4001;

/** A brand's settings, by the keys of `brand.env.example`. */
export type BrandValues = Readonly<Record<string, string | undefined>>;

/** What the host tells the page as it serves it. */
export interface HostFacts {
  /** Made anew at each start; every connection must show it. */
  token: string;
  /** The app's home folder. */
  home: string;
  /** android, linux, macos or windows. */
  platform: string;
  /** Version of the phone's system; 0 where it has none. */
  sdk: number;
  /** Null for the base app, which has no panel module. */
  brand: BrandValues | null;
}

const asking = new Set<CallName>([
  'file.read',
  'file.readText',
  'file.stat',
  'file.list',
  'preferences.read',
  'secret.read',
  'phone.connections',
  'phone.interfaces',
]);

/** Whether a call changes nothing, so that it may be made again when nobody knows what became of it. */
export function onlyAsks(name: CallName, args: readonly unknown[]): boolean {
  if (name === 'sql.run') return (args[1] as { sql: string }[]).every(({ sql }) => /^\s*select/i.test(sql));
  return asking.has(name);
}

/** Why a call failed, in a form that callers can ask for. */
export type BridgeErrorCode =
  /** The connection broke: nobody knows whether the call was carried out. */
  | 'lost'
  | 'cancelled'
  /** An argument of the wrong shape, or a call that does not exist. */
  | 'bad-argument'
  /** Outside of what the page may touch. */
  | 'forbidden'
  | 'no-space'
  | 'not-implemented'
  | 'unreadable'
  /** HTTP: no connection was made, so nothing was sent. */
  | 'unreachable'
  | 'connect-timeout'
  | 'send-timeout'
  | 'silence'
  | 'bad-certificate'
  | 'broken-off'
  | 'failed';

export class BridgeError extends Error {
  override readonly name = 'BridgeError';
  constructor(
    readonly code: BridgeErrorCode,
    message: string,
  ) {
    super(message);
  }
}

export const isLost = (error: unknown) => error instanceof BridgeError && error.code === 'lost';
