/** Opens a sheet from below on a phone and from the side on a wide screen. A sheet can hold pages of its own. */
import { createContext, useCallback, useContext, type ReactNode } from 'react';
import { NavigatorView, useRoute, useShow } from '../../navigation/NavigatorView.tsx';
import type { Route } from '../../navigation/navigator.ts';
import { isMobileView } from '../../navigation/transitions.ts';
import css from './sheets.module.css';

interface SheetOptions {
  /** Of a side sheet; 360 unless given. `Infinity` lets it cover the page. */
  maxWidth?: number;
  /** A bottom sheet that may take the whole height. */
  isScrollControlled?: boolean;
  /** On a phone: a page in place of a bottom sheet. */
  isPage?: boolean;
  /** A page on wide screens too. */
  forceFullScreen?: boolean;
}

/** Resolves with the value that the sheet is closed with. */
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

export type SheetType = 'bottomSheet' | 'sideSheet' | 'page';

interface Sheet {
  type: SheetType;
  /** Closes the whole sheet from any depth, without a question. */
  close: (value?: unknown) => void;
  /** Closes it as a step back would: what is inside may ask first. Answers whether it is closed now. */
  leave: () => boolean;
  contentOffset: number;
}

/** The sheet around the component, or its page when there is none. */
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

/** The heading of a page or sheet has this id; it is the name of the sheet for screen readers. */
export function useHeadingId(): string | undefined {
  const page = useRoute();
  const sheet = useContext(SheetRoute);
  return (page ?? sheet)?.id;
}

/** Put it around a sheet's content, and the pages that the content opens stay inside the sheet. */
export function SheetPages({ children }: { children: ReactNode }) {
  return (
    <div className={css.pages}>
      <NavigatorView>{children}</NavigatorView>
    </div>
  );
}
