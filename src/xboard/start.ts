/** Starts the panel module: crash reports first, then what is on the device, then what the network adds. */
import '@fontsource-variable/noto-sans-sc/wght.css';
import type { PanelModule } from '../panel-module.ts';
import { XBoardSDK } from '../panelkit/sdk.ts';
import { MemoryTokenStorage } from '../panelkit/token-storage.ts';
import { httpProvider } from '../providers/http-access.ts';
import { xboardConfig } from './config.ts';
import { bootstrapReadyProvider, injectedTokenStorageProvider, xboardSdkProvider } from './state.ts';

export const XboardModule: PanelModule = {
  async bootstrap(store) {
    const storage = new MemoryTokenStorage();
    const sdk = new XBoardSDK();
    await sdk.initialize({
      baseUrl: xboardConfig().apiBaseUrl,
      http: () => store.get(httpProvider),
      storage,
    });
    store.set(injectedTokenStorageProvider, storage);
    store.set(xboardSdkProvider, sdk);
    store.set(bootstrapReadyProvider, true);
  },
};
