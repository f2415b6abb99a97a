import type { ReactNode } from 'react';
import { render } from 'vitest-browser-react';
import { Theme } from '../../src/theme/Theme.tsx';
import { XbArea } from '../../src/xboard/widgets/XbArea.tsx';
import { XbBrandTheme } from '../../src/xboard/widgets/XbBrandTheme.tsx';
import { XbToastLayer } from '../../src/xboard/widgets/XbCenterToast.tsx';
import { showPage } from '../show-page.tsx';

/** `showPage` in the brand theme, with toasts. It needs a connected host, which supplies the brand. */
export async function showXbPage(content: ReactNode, options: Parameters<typeof showPage>[1] = {}) {
  await render(
    <Theme {...options.theme}>
      <XbToastLayer />
    </Theme>,
  );
  return showPage(
    <XbBrandTheme>
      <XbArea>{content}</XbArea>
    </XbBrandTheme>,
    options,
  );
}
