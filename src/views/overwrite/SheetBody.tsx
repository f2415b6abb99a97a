/** The scrolling content under the header of a page in the edit sheet. */
import type { ReactNode } from 'react';
import { useSheet } from '../../widgets/page/sheets.tsx';
import css from './SheetBody.module.css';

export function SheetBody({ children }: { children: ReactNode }) {
  const { contentOffset } = useSheet();
  // Two elements, because a virtual list treats its scroller's padding as an area without visible rows.
  return (
    <div className={css.scroller}>
      <div className={css.body} style={{ paddingTop: contentOffset }}>
        {children}
      </div>
    </div>
  );
}
