/** Start-up in order: host notices, crash reports, state, panel module, first screen. A failure shows the error screen. */
import '../bridge/connect.ts';
import { Provider } from 'jotai';
import { createRoot } from 'react-dom/client';
import { bridge, host } from '../bridge/client.ts';
import { showHostNotices } from '../bridge/phone-screen.ts';
import { Application } from './Application.tsx';
import { followBuild } from './common/on-demand.ts';
import { followWindow } from './manager/app-state-manager.ts';
import { loadHomeScreen, loadPanelModule, runPanelPhase } from './panel-module.ts';
import { loadState } from './load-state.ts';
import { prepareAppTheme } from './views/home/AppTheme.tsx';
import { InitErrorScreen } from './views/home/InitErrorScreen.tsx';

const panelModule = loadPanelModule();
const root = createRoot(document.getElementById('root')!, {
  onCaughtError: (error) => report('view failed', error),
  onUncaughtError: (error) => void fail('view failed', error),
});
showHostNotices();
followBuild();
// Not a top-level await: lazily loaded chunks import this one and would deadlock on it.
start().catch((error: unknown) => fail('main initialization', error));

async function start(): Promise<void> {
  const [panel, store, Home] = await Promise.all([panelModule, loadState(), loadHomeScreen()]);
  await Promise.all([runPanelPhase(panel, 'bootstrap', store), prepareAppTheme(store)]);
  // Read the window once now, so the first frame has the right layout and colours.
  followWindow(store)();
  root.render(
    <Provider store={store}>
      <Application Home={Home} panel={panel} />
    </Provider>,
  );
  void runPanelPhase(panel, 'bootstrapAsync', store);
  // For devices without Chinese and Japanese fonts. The browser then loads the parts that it needs.
  const loadFont = () => void import('@fontsource-variable/noto-sans-sc/wght.css');
  // Safari has no `requestIdleCallback`.
  if ('requestIdleCallback' in window) requestIdleCallback(loadFont, { timeout: 2000 });
  else setTimeout(loadFont, 1000);
}

function report(stage: string, error: unknown): void {
  console.error(error);
  // If the module failed to load, that is the error being shown, so ignore it here.
  panelModule.then((panel) => panel.reportFailure?.(stage, error)).catch(() => {});
}

/** If the host restarted in the middle, the app reloads as soon as it is back. */
async function fail(stage: string, error: unknown): Promise<void> {
  report(stage, error);
  const { token } = host.facts;
  // Waits until the host responds.
  await bridge.call('phone.connections');
  if (host.facts.token === token) root.render(<InitErrorScreen error={error} />);
  else location.reload();
}
