import { Provider } from 'jotai';
import type { ComponentProps } from 'react';
import { onTestFinished } from 'vitest';
import { render } from 'vitest-browser-react';
import { commands, page } from 'vitest/browser';
import { setupActionProvider } from '../../src/actions/setup-action.ts';
import { restoreRunState } from '../../src/application-start.ts';
import type { Store } from '../../src/common/atoms.ts';
import { followWindow } from '../../src/manager/app-state-manager.ts';
import { coreManager } from '../../src/manager/core-manager.ts';
import { Navigator } from '../../src/navigation/navigator.ts';
import { NavigatorView } from '../../src/navigation/NavigatorView.tsx';
import { patchBraskConfigProvider } from '../../src/providers/settings.ts';
import { Theme } from '../../src/theme/Theme.tsx';
import { XboardAppShell } from '../../src/xboard/shell/XboardAppShell.tsx';
import { XbToastLayer } from '../../src/xboard/widgets/XbCenterToast.tsx';

/** Shows the shell as the home screen, on a store of `startComponentPanel`. `navigator.back()` is the back button. */
export async function showShell(store: Store, props: ComponentProps<typeof XboardAppShell> = {}) {
  onTestFinished(followWindow(store));
  const navigator = new Navigator();
  await render(
    <Provider store={store}>
      <Theme>
        <NavigatorView navigator={navigator}>
          <XboardAppShell {...props} />
        </NavigatorView>
        <XbToastLayer />
      </Theme>
    </Provider>,
  );
  return { navigator };
}

/** Starts the core as the app does after its first frame, with a free port for the proxy. */
export async function startCore(store: Store): Promise<void> {
  const mixedPort = await commands.freePort();
  store.set(patchBraskConfigProvider, (patch) => ({ ...patch, mixedPort }));
  onTestFinished(coreManager(store));
  onTestFinished(() => store.get(setupActionProvider).updateStatus(false));
  await restoreRunState(store);
}

/** Sets the viewport width until the test ends. */
export function setScreenWidth(width: number): Promise<void> {
  return page.viewport(width, 800);
}
