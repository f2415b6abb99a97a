import { Provider } from 'jotai';
import type { ReactNode } from 'react';
import { vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { newStore } from '../src/common/atoms.ts';
import { Navigator } from '../src/navigation/navigator.ts';
import { NavigatorView } from '../src/navigation/NavigatorView.tsx';
import { Theme, type ThemeSettings } from '../src/theme/Theme.tsx';
import { MessageDialogs } from '../src/widgets/dialog/MessageDialogs.tsx';

interface Options {
  store?: ReturnType<typeof newStore>;
  theme?: Partial<ThemeSettings>;
}

/** Opens a page over an empty home view, as the app does. `navigator.back()` is the device's back button. */
export async function showPage(content: ReactNode, { store = newStore(), theme }: Options = {}) {
  const navigator = new Navigator();
  const screen = await render(
    <Provider store={store}>
      <Theme {...theme}>
        <NavigatorView navigator={navigator}>
          <MessageDialogs />
        </NavigatorView>
      </Theme>
    </Provider>,
  );
  const closed = navigator.push({ surface: 'page', content });
  return { store, navigator, closed, screen };
}

/** Makes the next file dialog return a file with this content. */
export function pickNext(content: BlobPart) {
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementationOnce(function (this: HTMLInputElement) {
    const { items, files } = new DataTransfer();
    items.add(new File([content], 'picked.yaml'));
    this.files = files;
    this.dispatchEvent(new Event('change'));
  });
}
