/** The panel's dialogs: how one is shown, and its frame. On the first screen, so `XbConfirm.tsx` holds the rest. */
import type { ReactNode } from 'react';
import type { Navigator } from '../../navigation/navigator.ts';
import { useRoute } from '../../navigation/NavigatorView.tsx';
import { Icon } from '../../widgets/Icon.tsx';
import { openXbRoute, type XbContent, type XbRouteOptions } from './open-route.tsx';
import css from './XbDialog.module.css';

type XbDialogOptions = Pick<XbRouteOptions, 'isDismissible' | 'maxWidth' | 'beforeOpen'>;

/** Covers the whole screen. Resolves with the value that it is closed with, or with undefined when dismissed. */
export const showXbDialog = <T,>(
  navigator: Navigator,
  content: XbContent,
  { maxWidth = 380, ...options }: XbDialogOptions = {},
) =>
  openXbRoute<T>(navigator.outermost, content, {
    ...options,
    surface: 'dialog',
    frame: (dialog) => (
      <div className={css.place} style={{ maxWidth }}>
        {dialog}
      </div>
    ),
    noticeFrame: (notice) => <XbDialog>{notice}</XbDialog>,
  });

interface XbDialogProps {
  /** Without it, give a heading in the content the id `useRoute()?.id`: it names the dialog. */
  title?: string;
  /** Shown in a circle above the title; title and content are then centred. */
  icon?: string | undefined;
  /** The icon's CSS colour; amber by default. */
  accent?: string | undefined;
  actions?: ReactNode;
  children: ReactNode;
}

export function XbDialog({ title, icon, accent, actions, children }: XbDialogProps) {
  const route = useRoute();
  return (
    <div className={css.dialog} data-centered={icon ? true : undefined}>
      <div className={css.content}>
        {icon && (
          <span className={css.icon} style={{ color: accent }}>
            <Icon svg={icon} size={26} />
          </span>
        )}
        {title && (
          <h2 id={route?.id} className={css.title}>
            {title}
          </h2>
        )}
        {children}
      </div>
      {actions && <div className={css.actions}>{actions}</div>}
    </div>
  );
}
