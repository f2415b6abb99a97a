/** A panel, a real host, and an SDK between them, for the tests of one file. */
import { afterAll, beforeAll, beforeEach } from 'vitest';
import type { HttpTimeouts } from '../../bridge/contract.ts';
import { Http } from '../../src/common/http/http.ts';
import { XBoardSDK } from '../../src/panelkit/sdk.ts';
import { MemoryTokenStorage } from '../../src/panelkit/token-storage.ts';
import { connectHost, type TestHost } from '../start-host.ts';
import { startPanel, type Panel } from './start-panel.ts';

export interface ConnectedPanel {
  host: TestHost;
  panel: Panel;
  sdk: XBoardSDK;
  /** The SDK's HTTP client. Replace it to go through a proxy. */
  http: Http;
  /**
   * Overrides the timeouts, which are generous here for busy machines. Shorten the one that a test awaits.
   */
  timeouts: Partial<HttpTimeouts>;
  /** All log lines and reported rejections. */
  logs: string[];
  /** The requested delays before retries, in milliseconds. They are recorded but skipped. */
  pauses: number[];
  duringPause(): unknown;
  signIn(email: string): Promise<void>;
  signOut(): Promise<void>;
}

const generousTimeouts = { connect: 60_000, send: 60_000, idle: 60_000, total: 60_000 };

/** Call it at the top of a file. Each test gets a new panel and a new SDK, signed in when `email` is given. */
export function connectPanel(email?: string): ConnectedPanel {
  const connected = {
    async signIn(email) {
      const { sdk } = connected;
      const login = await sdk.auth.login(email, 'password');
      if (!login.ok) throw new Error(login.error.message);
      await sdk.saveTokenForSession(login.value, sdk.currentAuthSession.revision);
    },
    async signOut() {
      await connected.sdk.signOutSession(connected.sdk.currentAuthSession.revision);
    },
  } as ConnectedPanel;

  beforeAll(async () => void (connected.host = await connectHost()));
  afterAll(() => connected.host.stop());
  beforeEach(async () => {
    const panel = await startPanel();
    Object.assign(connected, {
      panel,
      http: new Http(),
      timeouts: {},
      logs: [],
      pauses: [],
      duringPause() {},
    });
    connected.sdk = await startSdk(connected);
    if (email) await connected.signIn(email);
    panel.requests.length = 0;
    return () => panel.stop();
  });
  return connected;
}

async function startSdk(connected: ConnectedPanel): Promise<XBoardSDK> {
  const { panel, logs, pauses } = connected;
  const sdk = new XBoardSDK();
  await sdk.initialize({
    baseUrl: panel.url,
    http: () => ({
      send: (request) =>
        connected.http.send({
          ...request,
          timeouts: { ...request.timeouts, ...generousTimeouts, ...connected.timeouts },
        }),
    }),
    storage: new MemoryTokenStorage(),
    logging: {
      onLog: (level, message, error) => void logs.push(`${level} ${message} ${String(error)}`),
      onBusinessRejection: (rejection) => void logs.push(JSON.stringify(rejection)),
    },
    async wait(milliseconds) {
      pauses.push(milliseconds);
      await connected.duringPause();
    },
  });
  return sdk;
}
