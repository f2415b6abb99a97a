/** Start-up in order: the phone's notices, crash reports, state, panel module, first screen; if a step fails, the error screen. */
import '../bridge/connect.ts';
import { Provider } from 'jotai';
import { createRoot } from 'react-dom/client';
import { bridge, host } from '../bridge/client.ts';
import { showPhone } from '../bridge/phone-screen.ts';
import { Application } from './Application.tsx';
import { followWindow } from './manager/app-state-manager.ts';
import { panelModule, runPanelPhase } from './panel-module.ts';
import { loadState } from './state.ts';
import { InitErrorScreen } from './views/home/InitErrorScreen.tsx';

const root = createRoot(document.getElementById('root')!, {
  onUncaughtError: (error) => void fail(error),
});
showPhone();
try {
  await panelModule.startCrashReports?.();
  const store = await loadState();
  await runPanelPhase(panelModule, 'bootstrap', store);
  // The first frame has the right layout and colours already.
  followWindow(store)();
  root.render(
    <Provider store={store}>
      <Application />
    </Provider>,
  );
  void runPanelPhase(panelModule, 'bootstrapAsync', store);
} catch (error) {
  panelModule.reportFailure?.('main initialization', error);
  void fail(error);
}

/** The phone may have gone away in the middle. Then the app begins anew as soon as it is back. */
async function fail(error: unknown): Promise<void> {
  const { token } = host.facts;
  // Waits until the phone answers.
  await bridge.call('phone.connections');
  if (host.facts.token === token) root.render(<InitErrorScreen error={error} />);
  else location.reload();
}
