/** Start-up in order: the phone's notices, state, first screen; if a step fails, the error screen. */
import { Provider } from 'jotai';
import { createRoot } from 'react-dom/client';
import { showPhone } from '../bridge/phone-screen.ts';
import { Application } from './Application.tsx';
import { followWindow } from './manager/app-state-manager.ts';
import { loadState } from './state.ts';
import { InitErrorScreen } from './views/home/InitErrorScreen.tsx';

const root = createRoot(document.getElementById('root')!);
showPhone();
try {
  const store = await loadState();
  // The first frame has the right layout and colours already.
  followWindow(store)();
  root.render(
    <Provider store={store}>
      <Application />
    </Provider>,
  );
} catch (error) {
  root.render(<InitErrorScreen error={error} />);
}
