/** A panel, a real host, and an SDK between them, for one test file. */
import { Http } from '../../src/common/http/http.ts';
import { XBoardSDK } from '../../src/panelkit/sdk.ts';
import { MemoryTokenStorage, type TokenStorage } from '../../src/panelkit/token-storage.ts';
import { connectHost } from '../start-host.ts';
import { startPanel, type Panel } from './start-panel.ts';

export interface ConnectedPanel {
  panel: Panel;
  sdk: XBoardSDK;
  /** All log lines and reported refusals. */
  logs: string[];
  /** The pauses before repeated requests, in milliseconds. They are not waited for. */
  pauses: number[];
  /** Milliseconds of silence after which a request fails; for tests of panels that never answer. */
  patience: number;
  signIn(email: string): Promise<void>;
  signOut(): Promise<void>;
  stop(): Promise<void>;
}

export async function connectPanel(
  storage: TokenStorage = new MemoryTokenStorage(),
): Promise<ConnectedPanel> {
  const host = await connectHost();
  const panel = await startPanel();
  const sdk = new XBoardSDK();
  const http = new Http();
  const connected: ConnectedPanel = {
    panel,
    sdk,
    logs: [],
    pauses: [],
    patience: 5000,
    async signIn(email) {
      const login = await sdk.auth.login(email, 'password');
      if (!login.ok) throw new Error(login.error.message);
      await sdk.saveTokenForSession(login.value, sdk.currentAuthSession.revision);
    },
    async signOut() {
      await sdk.signOutSession(sdk.currentAuthSession.revision);
    },
    async stop() {
      await panel.stop();
      await host.stop();
    },
  };
  await sdk.initialize({
    baseUrl: panel.url,
    http: () => ({
      send: (request) =>
        http.send({ ...request, limits: { ...request.limits, silence: connected.patience } }),
    }),
    storage,
    logging: {
      onLog: (level, message, error) => void connected.logs.push(`${level} ${message} ${String(error)}`),
      onBusinessRejection: (rejection) => void connected.logs.push(JSON.stringify(rejection)),
    },
    wait: async (milliseconds) => void connected.pauses.push(milliseconds),
  });
  return connected;
}
