/** Frame of every dialog: title, scrolling content, buttons. */
import type { ReactNode } from 'react';
import { useRoute } from '../../navigation/NavigatorView.tsx';
import css from './CommonDialog.module.css';

interface CommonDialogProps {
  title: string;
  /** Buttons, in reading order. */
  actions?: ReactNode;
  /** Overrides the content padding, for content that has its own. */
  padding?: string;
  children: ReactNode;
}

export function CommonDialog({ title, actions, padding, children }: CommonDialogProps) {
  return (
    <div className={css.dialog}>
      <h2 id={useRoute()?.id} className={css.title}>
        {title}
      </h2>
      <div className={css.content} style={{ padding }}>
        <div className={css.scroller}>{children}</div>
      </div>
      {actions && <div className={css.actions}>{actions}</div>}
    </div>
  );
}
