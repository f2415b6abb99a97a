/** Sends reports to the crash-report service with its own library. Loaded at the first report. */
import {
  BrowserClient,
  createTransport,
  dedupeIntegration,
  defaultStackParser,
  httpContextIntegration,
  linkedErrorsIntegration,
  Scope,
  type Breadcrumb,
} from '@sentry/browser';
import { shown } from '../../panelkit/http/json.ts';
import type { Destination, Report } from './reporter.ts';
import { scrubEvent } from './scrub.ts';

/**
 * Keeps a client of its own and gives each report a fresh Scope, so the tags and breadcrumbs of
 * one report cannot leak into the next.
 */
export class CrashReportClient {
  readonly #client: BrowserClient;

  constructor(destination: Destination) {
    this.#client = new BrowserClient({
      dsn: destination.dsn,
      release: destination.release,
      environment: 'brand_a',
      stackParser: defaultStackParser,
      integrations: [linkedErrorsIntegration(), dedupeIntegration(), httpContextIntegration()],
      dataCollection: { userInfo: false },
      sendClientReports: false,
      // Runs after the event processors, so the message that `send` adds in one of them is
      // scrubbed too.
      beforeSend: (event) => scrubEvent(event, destination.hideSecrets),
      transport: (options) => createTransport(options, ({ body }) => post(destination, options.url, body)),
    });
    // Sets up the integrations. Without it, causes would not be linked.
    this.#client.init();
  }

  send({ level, error, message, where, tags, rejections }: Report): void {
    const scope = new Scope().setLevel(level).setTags(tags);
    // A scope without a client drops what it captures.
    scope.setClient(this.#client);
    if (where) scope.setTag('swallowed.where', where);
    for (const each of rejections) scope.addBreadcrumb(breadcrumbOf(each));
    // A message alone has no stack. When both are given, the exception supplies the stack and the
    // processor puts the message beside it.
    if (message === undefined) scope.captureException(error);
    else if (error === undefined) scope.captureMessage(message, level);
    else scope.addEventProcessor((event) => ({ ...event, message })).captureException(error);
  }
}

/** The page's policy forbids its own requests to other hosts, so reports go over the bridge. */
async function post({ http, signal }: Destination, url: string, body: string | Uint8Array) {
  // Reporting may have stopped since the event was captured.
  signal.throwIfAborted();
  const response = await http().send({ method: 'POST', url, body, signal });
  // The transport needs only the status and the two rate-limit headers, so the body is dropped
  // unread.
  await response.cancel();
  return {
    statusCode: response.status,
    headers: {
      'x-sentry-rate-limits': response.header('x-sentry-rate-limits'),
      'retry-after': response.header('retry-after'),
    },
  };
}

function breadcrumbOf({ time, rejection }: Report['rejections'][number]): Breadcrumb {
  const { kind, method, path, statusCode, message, body } = rejection;
  // Sentry counts in seconds and `time` is in milliseconds: 1500 becomes 1.5.
  return {
    type: 'http',
    category: 'sdk.http.business_rejection',
    level: 'info',
    timestamp: time / 1000,
    message,
    data: { reason: kind, method, path, status_code: statusCode, response: shown(body) },
  };
}
