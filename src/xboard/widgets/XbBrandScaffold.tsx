/** The frame of every panel page, and the way to open such a page. */
import type { ReactNode } from 'react';
import type { Navigator, Route } from '../../navigation/navigator.ts';
import type { RouteMotion } from '../../navigation/motion.ts';
import { curves } from '../../theme/motion.ts';
import { AppBar } from '../../widgets/page/AppBar.tsx';
import { openXbRoute, type XbContent } from './open-route.tsx';
import { XbArea } from './XbArea.tsx';
import { XbBrandTheme } from './XbBrandTheme.tsx';
import css from './XbBrandScaffold.module.css';

interface XbBrandScaffoldProps {
  title: string;
  actions?: ReactNode;
  bottomBar?: ReactNode;
  /** Of the body; 760 by default. */
  maxWidth?: number | undefined;
  /** Fills the body and scrolls by itself, as `XbScrollView` does. */
  children: ReactNode;
}

export function XbBrandScaffold(props: XbBrandScaffoldProps) {
  const { title, actions, bottomBar, maxWidth = 760, children } = props;
  return (
    <XbBrandTheme>
      <div className={css.page}>
        <AppBar title={title} actions={actions} />
        <div className={css.body} style={{ maxWidth }}>
          {children}
        </div>
        {bottomBar}
      </div>
    </XbBrandTheme>
  );
}

/** A scrolling column with 16 px of padding and `gap` between its children. */
export function XbScrollView({ gap = 0, children }: { gap?: number; children: ReactNode }) {
  return (
    // Focusable, so that a page without controls can be scrolled by keyboard.
    <div className={css.scroller} style={{ gap }} tabIndex={0}>
      {children}
    </div>
  );
}

const noBackdrop = { opacity: [0, 0] };
const pageMotion: RouteMotion = {
  enter: {
    duration: 280,
    easing: 'linear',
    surface: [
      { offset: 0, translate: '0 1.8%', easing: curves.easeOutCubic },
      { offset: 0, opacity: 0 },
      { offset: 0.3, opacity: 0, easing: curves.easeOut },
      { offset: 1, opacity: 1, translate: '0 0' },
    ],
    backdrop: noBackdrop,
  },
  leave: {
    duration: 200,
    easing: 'linear',
    surface: [
      { offset: 0, translate: '0 0', easing: curves.easeIn },
      { offset: 0, opacity: 1, easing: curves.easeOut },
      { offset: 0.7, opacity: 0 },
      { offset: 1, opacity: 0, translate: '0 1.8%' },
    ],
    backdrop: noBackdrop,
  },
};

const doubleTapTime = 500;
/** By the monotonic clock: setting the device's clock back must not block pages. */
const lastPushes = new WeakMap<Navigator, number>();

/**
 * Resolves with the value that the page is closed with. A push within 500 ms of the last one counts as a double tap
 * and is dropped. `replace` is the page that the new one replaces; nothing opens if the user has already left it.
 */
export async function pushXbPage<T>(
  navigator: Navigator,
  page: XbContent,
  { replace }: { replace?: Route | undefined } = {},
): Promise<T | undefined> {
  if (!replace) {
    const now = performance.now();
    if (now - (lastPushes.get(navigator.outermost) ?? -Infinity) < doubleTapTime) return undefined;
    lastPushes.set(navigator.outermost, now);
  }
  return openXbRoute<T>(navigator, page, {
    surface: 'page',
    motion: pageMotion,
    frame: (content) => <XbArea>{content}</XbArea>,
    noticeFrame: (notice) => <XbBrandScaffold title="">{notice}</XbBrandScaffold>,
    beforeOpen() {
      const isWanted = replace?.isOpen ?? true;
      replace?.close();
      return isWanted;
    },
  });
}
