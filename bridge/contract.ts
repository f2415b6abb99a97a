/**
 * All calls and events between page and host. The types of both sides and the host's argument validation are
 * derived from these declarations.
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

const bytes = kind<Uint8Array>({
  read: (value) => (value instanceof Uint8Array ? value : fail('bytes', value)),
  write: (value) => value,
  text: (value) => `${value.length} bytes`,
});

const textOrBytes = kind<string | Uint8Array>({
  read: (value) =>
    typeof value === 'string' || value instanceof Uint8Array ? value : fail('a string or bytes', value),
  write: (value) => value,
  text: (value) => `${value.length}`,
});

/** One SQL statement; its values are bound, never written into the text. */
export const Statement = record('Statement', { sql: text, values: list(json).or([]) });
export type Statement = Of<typeof Statement>;

/**
 * Timeouts in milliseconds; 0 disables one. `idle` limits each pause in the response, `total` all of it, and `trickle` how
 * long the response may bring less than a kilobyte a second.
 */
export const HttpTimeouts = record('HttpTimeouts', {
  connect: int.or(0),
  send: int.or(0),
  idle: int.or(0),
  total: int.or(0),
  trickle: int.or(0),
});
export type HttpTimeouts = Of<typeof HttpTimeouts>;

export const HttpRequest = record('HttpRequest', {
  method: text.or('GET'),
  url: text,
  /** Names and values in order; a name may be repeated. */
  headers: list(list(text)).or([]),
  body: textOrBytes.or(null),
  /** A file in the home folder to stream instead of `body`. */
  bodyFile: text.or(null),
  /** URL of an HTTP proxy, for example http://127.0.0.1:7890. */
  proxy: text.or(null),
  /** Requests of one pool may use each other's connections. Without one, the request has its own. */
  pool: text.or(''),
  timeouts: HttpTimeouts.or(HttpTimeouts()),
  followRedirects: bool.or(true),
});
export type HttpRequest = Of<typeof HttpRequest>;

/** The first part of a response; all later parts are chunks of the body. */
export interface HttpHead {
  status: number;
  /** The final URL, after redirects. */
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

// oxlint-disable-next-line typescript/no-unnecessary-type-parameters -- the result type is only for the compiler
const call = <const A extends readonly Kind<any, boolean>[]>(...args: A) => ({
  returns: <R>() => ({ args }) as { args: A; result?: R; part?: never },
  /** Declares a streamed response, whose parts are delivered as the caller reads them. */
  streams: <P>() => ({ args }) as { args: A; result?: null; part?: P },
});

/** Paths are absolute or relative to the home folder, and must stay inside it. */
export const calls = {
  'channel.invoke': call(text, text, json.or(null)).returns<unknown>(),

  /** Returns null for a missing file. The optional arguments are the offset and length to read. */
  'file.read': call(text, int.or(0), int.or(null)).returns<Uint8Array | null>(),
  'file.readText': call(text).returns<string | null>(),
  /** Replaces the file atomically, creating its folder if needed. */
  'file.write': call(text, textOrBytes).returns<null>(),
  /** Appends to a file. Not atomic, so use it only before the file is read. */
  'file.append': call(text, bytes).returns<null>(),
  'file.stat': call(text).returns<FileStat | null>(),
  /** The names in a folder, sorted; empty for a missing folder. */
  'file.list': call(text).returns<string[]>(),
  /** Replaces the target atomically. Returns false and does nothing if the source is missing. */
  'file.move': call(text, text).returns<boolean>(),
  'file.copy': call(text, text).returns<boolean>(),
  /** Copies the file of this name that is bundled with the app, replacing the target atomically. */
  'file.copyBundled': call(text).returns<null>(),
  /** Deletes a file or folder recursively. A missing path is not an error. */
  'file.delete': call(text).returns<null>(),

  /** Runs the statements on one database file in one transaction. Returns each one's rows as arrays. */
  'sql.run': call(text, list(Statement)).returns<unknown[][][]>(),
  /** Makes a consistent copy of a database, even while it is in use. */
  'sql.copy': call(text, text).returns<null>(),
  /** Closes a database, so that its file can be replaced or deleted. The next statement opens it again. */
  'sql.close': call(text).returns<null>(),

  'http.fetch': call(HttpRequest).streams<HttpHead | Uint8Array>(),

  'preferences.read': call().returns<Record<string, unknown>>(),
  /** Updates the given keys atomically; null removes a key. */
  'preferences.write': call(map(json)).returns<null>(),
  /** Removes the whole store, even if it is corrupt. */
  'preferences.clear': call().returns<null>(),
  /** Secrets are kept encrypted and outside the home folder, so that no backup holds them. */
  'secret.read': call(text).returns<string | null>(),
  'secret.write': call(text, text.or(null)).returns<null>(),
  'secret.names': call().returns<string[]>(),
  /** Deletes all secrets. */
  'secret.clear': call().returns<null>(),

  /** Opens a URL in the user's default program. The flag also allows the schemes of payment apps. */
  'phone.open': call(text, bool.or(false)).returns<boolean>(),
  /** The kinds of network in use: wifi, mobile, ethernet, vpn, other. */
  'phone.connections': call().returns<string[]>(),
  'phone.interfaces': call().returns<NetworkInterface[]>(),
  /** Copies a file from the home folder to the download folder. Returns its path, or null if declined. */
  'phone.saveFile': call(text, text).returns<string | null>(),
  /** Removes and returns the oldest pending deep link, or null. */
  'phone.takeLink': call().returns<string | null>(),
  /** Writes a line to the device's log, which is the host's terminal. */
  'phone.log': call(text).returns<null>(),
};

export interface Events {
  /** A method call from the device to the app. */
  'channel.event': { channel: string; method: string; argument: unknown };
  /** The kinds of network in use have changed. */
  'phone.connections': string[];
  /** A deep link is waiting for `phone.takeLink`. */
  'phone.link': null;
}

type Calls = typeof calls;
export type CallName = keyof Calls;
export type EventName = keyof Events;

type Values<A extends readonly Kind<any, boolean>[]> = { -readonly [I in keyof A]: Of<A[I]> };
/** Trailing arguments with a default are optional. */
type Given<A extends readonly unknown[], K extends readonly Kind<any, boolean>[]> = K extends readonly [
  ...infer Rest extends readonly Kind<any, boolean>[],
  Kind<any, true>,
]
  ? A | (A extends readonly [...infer Head, unknown] ? Given<Head, Rest> : never)
  : A;
export type Received<C extends CallName> = Values<Calls[C]['args']>;
export type Args<C extends CallName> = Given<Received<C>, Calls[C]['args']>;
export type CallResult<C extends CallName> = Exclude<Calls[C]['result'], undefined>;
export type Part<C extends CallName> = NonNullable<Calls[C]['part']>;
export type StreamName = { [C in CallName]: [Part<C>] extends [never] ? never : C }[CallName];
/** The calls with a streamed response. */
export const streamed: Readonly<Record<StreamName, true>> = { 'http.fetch': true };

export const chatChannel = 'com.tarnwell.brask/support_chat';

/** WebSocket close code for "another page has taken over". */
export const replacedCode = 4001;

/** WebSocket close code for "the data is not what this page has loaded". */
export const outdatedCode = 4002;

/** A brand's settings, by the keys of `brand.env.example`. */
export type BrandValues = Readonly<Record<string, string | undefined>>;

/** Data that the host embeds in the page that it serves. */
export interface HostFacts {
  /** Generated at each start; every connection must present it. */
  token: string;
  /** The app's home folder. */
  home: string;
  /** android, linux, macos or windows. */
  platform: string;
  /** The API level of the device's system; 0 on platforms without one. */
  sdk: number;
  /** Null for the base app, which has no panel module. */
  brand: BrandValues | null;
}

const readOnlyCalls = new Set<CallName>([
  'file.read',
  'file.readText',
  'file.stat',
  'file.list',
  'preferences.read',
  'secret.read',
  'secret.names',
  'phone.connections',
  'phone.interfaces',
]);

/** Whether a call is read-only, and so safe to retry after a lost connection. */
export function isReadOnly(name: CallName, args: readonly unknown[]): boolean {
  if (name === 'sql.run') return (args[1] as { sql: string }[]).every(({ sql }) => /^\s*select/i.test(sql));
  return readOnlyCalls.has(name);
}

/** Whether a call may change what the app has stored. */
export const changesData = (name: CallName, args: readonly unknown[]): boolean =>
  /^(file|sql|preferences|secret)\./.test(name) && !isReadOnly(name, args);

/** Why a call failed, as a code that callers can check. */
export type BridgeErrorCode =
  /** The connection was lost; the call may or may not have run. */
  | 'lost'
  | 'cancelled'
  /** An argument of the wrong shape, or a call that does not exist. */
  | 'bad-argument'
  /** A path or URL that the page may not access. */
  | 'forbidden'
  | 'no-space'
  | 'not-implemented'
  | 'unreadable'
  /** HTTP: no connection was made, so nothing was sent. */
  | 'unreachable'
  | 'connect-timeout'
  | 'send-timeout'
  | 'idle-timeout'
  | 'total-timeout'
  | 'bad-certificate'
  | 'interrupted'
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
