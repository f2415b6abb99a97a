/** Opens a bottom sheet on narrow screens and a side sheet on wide ones. A sheet can contain its own pages. */
import { createContext, useCallback, useContext, type ReactNode } from 'react';
import { NavigatorView, useRoute, useShow } from '../../navigation/NavigatorView.tsx';
import type { Route } from '../../navigation/navigator.ts';
import { isMobileView } from '../../navigation/transitions.ts';
import css from './sheets.module.css';

interface SheetOptions {
  /** Maximum width of a side sheet; defaults to 360. `Infinity` lets it cover the page. */
  maxWidth?: number;
  /** Lets a bottom sheet take the full height. */
  isScrollControlled?: boolean;
  /** On narrow screens, opens a page instead of a bottom sheet. */
  isPage?: boolean;
  /** Opens a page on all screen sizes. */
  forceFullScreen?: boolean;
}

/** The returned function resolves with the value that the sheet is closed with. */
export function useShowSheet() {
  const show = useShow();
  return useCallback(
    <T,>(content: ReactNode, options: SheetOptions = {}) => {
      const { maxWidth, isScrollControlled, isPage, forceFullScreen } = options;
      const small = isPage ? 'page' : 'bottomSheet';
      const surface = forceFullScreen ? 'page' : isMobileView() ? small : 'sideSheet';
      const width = surface === 'sideSheet' ? maxWidth : undefined;
      return show<T>({
        surface,
        content: <SheetContent>{content}</SheetContent>,
        maxWidth: width === Infinity ? Number.MAX_SAFE_INTEGER : width,
        isTall: isScrollControlled,
      });
    },
    [show],
  );
}

const SheetRoute = createContext<Route | undefined>(undefined);

function SheetContent({ children }: { children: ReactNode }) {
  return <SheetRoute value={useRoute()}>{children}</SheetRoute>;
}

type SheetType = 'bottomSheet' | 'sideSheet' | 'page';

interface Sheet {
  type: SheetType;
  /** Closes the whole sheet from any depth, bypassing back guards. */
  close: (value?: unknown) => void;
  /** Goes back one step, so back guards may intervene. Returns whether the sheet is now closed. */
  leave: () => boolean;
  contentOffset: number;
}

/** Returns the enclosing sheet, or the enclosing page if there is no sheet. */
export function useSheet(): Sheet {
  const page = useRoute();
  const sheet = useContext(SheetRoute);
  const surface = sheet?.options.surface;
  const type = surface === 'bottomSheet' || surface === 'sideSheet' ? surface : 'page';
  const route = sheet ?? page;
  return {
    type,
    close: (value) => route?.close(value),
    leave() {
      route?.navigator.back();
      return !route?.isOpen;
    },
    contentOffset: type === 'bottomSheet' ? 68 : 10,
  };
}

/** Returns the id for the heading of a page or sheet. That heading is the sheet's accessible name. */
export function useHeadingId(): string | undefined {
  const page = useRoute();
  const sheet = useContext(SheetRoute);
  return (page ?? sheet)?.id;
}

/** Wrap a sheet's content in this to keep the pages it opens inside the sheet. */
export function SheetPages({ children }: { children: ReactNode }) {
  return (
    <div className={css.pages}>
      <NavigatorView>{children}</NavigatorView>
    </div>
  );
}
