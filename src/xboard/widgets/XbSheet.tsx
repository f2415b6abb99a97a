/** Opens panel content as a bottom sheet on narrow screens and as a dialog on wide ones. */
import type { ReactNode } from 'react';
import type { Navigator } from '../../navigation/navigator.ts';
import { useDragToClose } from '../../widgets/page/drag-to-close.ts';
import { useSheet } from '../../widgets/page/sheets.tsx';
import { openXbRoute, type XbContent } from './open-route.tsx';
import { hideXbSnackBar } from './XbCenterToast.tsx';
import css from './XbSheet.module.css';

/** The frame scrolls the content. Give its heading the id `useRoute()?.id`: it names the sheet. */
export function showXbSheet<T>(navigator: Navigator, content: XbContent): Promise<T | undefined> {
  // It would cover the sheet's main button.
  hideXbSnackBar();
  const isWide = innerWidth >= 600;
  const Frame = isWide ? DialogFrame : SheetFrame;
  return openXbRoute<T>(navigator.outermost, content, {
    surface: isWide ? 'dialog' : 'bottomSheet',
    isTall: true,
    isBare: true,
    frame: (inside) => (
      <Frame>
        <div className={css.content}>{inside}</div>
      </Frame>
    ),
  });
}

function DialogFrame({ children }: { children: ReactNode }) {
  return <div className={css.dialog}>{children}</div>;
}

function SheetFrame({ children }: { children: ReactNode }) {
  const drag = useDragToClose(useSheet().leave);
  return (
    <div className={css.sheet}>
      <div className={css.handle} {...drag} />
      {children}
    </div>
  );
}
