/** Starts and stops crash reports, keeps their tags and breadcrumbs, and reports errors that were caught. */
import { isLost } from '../../../bridge/contract.ts';
import { commonPrint } from '../../common/app-log.ts';
import { Http } from '../../common/http/http.ts';
import type { SdkBusinessRejection, SdkLogLevel } from '../../panelkit/logger.ts';
import type { CrashReportClient } from './client.ts';

type Tag =
  | 'flavor.id'
  | 'auth.state'
  | `bootstrap.${'stage' | 'envelope_source' | 'decryption_failure' | 'parse_path'}`
  | `endpoint.${'current' | 'race_attempts'}`;

interface Incident {
  level: 'warning' | 'error';
  error?: unknown;
  message?: string;
  /** The place that caught the error. */
  where?: string | undefined;
}

export interface Report extends Incident {
  tags: Partial<Record<Tag, string>>;
  rejections: readonly { time: number; rejection: SdkBusinessRejection }[];
}

/** What the app contributes once it has a store and an SDK. */
interface AppAccess {
  http(this: void): Http;
  /** Masks the tokens and URLs that the app has seen. */
  hideSecrets(this: void, text: string): string;
}

export interface Destination extends AppAccess {
  dsn: string;
  release: string;
  /** Aborted when reporting stops. */
  signal: AbortSignal;
}

interface Run {
  destination: Destination;
  isEnabled: Promise<boolean>;
  client?: Promise<CrashReportClient>;
  /** What it has reported. A failure that returns with every retry is sent once. */
  reported: Set<string>;
  stop(): void;
}

const maxRejections = 10;

/** Whether the text has the form `scheme://key@host/project`. */
export const isDsn = (text: string) => /^https?:\/\/\w+(:\w*)?@[\w.-]+(:\d+)?\/(\S+\/)?\d+$/.test(text);

class CrashReporter {
  readonly #tags: Report['tags'] = {};
  #rejections: Report['rejections'] = [];
  #app: AppAccess = { http: () => new Http(), hideSecrets: (text) => text };
  #run: Run | null = null;

  /** Reports wait for `isEnabled`, and are dropped unless it is true. Start-up therefore does not have to wait. */
  start(dsn: string, release: string, isEnabled: Promise<boolean>): void {
    this.stop();
    const running = new AbortController();
    const { signal } = running;
    const destination: Destination = {
      dsn,
      release,
      signal,
      http: () => this.#app.http(),
      hideSecrets: (text) => this.#app.hideSecrets(text),
    };
    this.#run = {
      destination,
      isEnabled: isEnabled.catch(() => false),
      reported: new Set(),
      stop: () => running.abort(),
    };
    if (typeof addEventListener === 'undefined') return;
    addEventListener('error', (event) => this.#reportUncaught(event.error), { signal });
    addEventListener('unhandledrejection', (event) => this.#reportUncaught(event.reason), { signal });
  }

  /** From this moment nothing is sent, not even what was reported before. */
  stop(): void {
    this.#run?.stop();
    this.#run = null;
    this.#rejections = [];
  }

  attach(app: AppAccess): void {
    this.#app = app;
  }

  setTag(tag: Tag, value: string): void {
    this.#tags[tag] = value;
  }

  /** Never throws. Does nothing while reporting is off. */
  reportSwallowed(error: unknown, where?: string): void {
    this.#report({ level: 'error', error, where });
  }

  forwardSdkLog(level: SdkLogLevel, message: string, error?: unknown): void {
    if (level === 'warning' || level === 'error') this.#report({ level, message, error });
  }

  addBusinessRejectionBreadcrumb(rejection: SdkBusinessRejection): void {
    if (!this.#run) return;
    this.#rejections = [...this.#rejections, { time: Date.now(), rejection }].slice(-maxRejections);
  }

  #reportUncaught(error: unknown): void {
    // Events without an error are browser warnings, and a lost host is not a bug in the app.
    if (error && !isLost(error)) this.reportSwallowed(error);
  }

  #report(incident: Incident): void {
    if (!this.#run) return;
    send(this.#run, { ...incident, tags: { ...this.#tags }, rejections: this.#rejections }).catch(
      (error: unknown) => commonPrint.log(`crash report failed: ${String(error)}`, 'warning'),
    );
  }
}

async function send(run: Run, report: Report): Promise<void> {
  const key = keyOf(report);
  if (run.reported.has(key)) return;
  run.reported.add(key);
  if (!(await run.isEnabled)) return;
  run.client ??= import('./client.ts').then(
    ({ CrashReportClient }) => new CrashReportClient(run.destination),
  );
  (await run.client).send(report);
}

/** The same for each occurrence of a failure, whose text may hold a time or an id. */
function keyOf({ where, message, error }: Incident): string {
  const text = String(error);
  const calls = error instanceof Error ? error.stack?.slice(text.length) : '';
  const withoutIds = `${where} ${message} ${text}`.slice(0, 300).replace(/[\da-f-]*\d[\da-f-]*/gi, '0');
  return withoutIds + calls?.slice(0, 300);
}

export const SentryBootstrap = new CrashReporter();

/** Logs and reports a failure of the module that must not stop the app. */
export function logFailure(stage: string, error: unknown): void {
  const stack = error instanceof Error ? `\n${error.stack}` : '';
  commonPrint.log(`[XboardModule] ${stage}: ${String(error)}${stack}`, 'warning');
  SentryBootstrap.reportSwallowed(error, stage);
}
