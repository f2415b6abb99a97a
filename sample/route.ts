/** What a route of the provider gets, and how it responds. */
import type { Account, PanelData } from './data.ts';
import type { Line } from './lines.ts';

export interface Provider {
  data: PanelData;
  /** The origin at which it is reached. */
  url: string;
  lines: readonly Line[];
  /** Prints a line for whoever runs the provider. */
  log(this: void, line: string): void;
}

export interface PanelRequest extends Provider {
  /** The last segment of the path, for routes that end in "*". */
  parameter: string;
  query: URLSearchParams;
  /** The body as it was sent, and parsed if it is a JSON object. */
  text: string;
  body: Record<string, unknown>;
  /** The signed-in user. Only routes under /api/v1/user/ have one. */
  account: Account;
}

/** By method and path. A result that is not a `Reply` is sent as the data of the panel's usual envelope. */
export type Routes = Record<string, (request: PanelRequest) => unknown>;

/** A response that is sent as it is: a string as HTML, bytes as they are, anything else as JSON. */
export class Reply {
  constructor(
    readonly content: unknown,
    readonly status = 200,
    readonly contentType?: string,
  ) {}
}

/** Thrown for a request that the panel rejects. */
export class Rejection extends Error {
  constructor(
    message: string,
    readonly status = 400,
  ) {
    super(message);
  }

  get reply(): Reply {
    return new Reply({ status: 'fail', message: this.message, data: null, error: null }, this.status);
  }
}
