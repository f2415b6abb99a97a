/** What panel pages, sheets and dialogs share: loading on demand, the brand theme and an error boundary. */
import type { ReactElement, ReactNode } from 'react';
import type { Navigator, RouteOptions } from '../../navigation/navigator.ts';
import { XbBrandTheme } from './XbBrandTheme.tsx';
import { XbErrorBoundary } from './XbErrorBoundary.tsx';

/** An element, or a function that loads one: `() => import('./Page.tsx').then(({ Page }) => <Page />)`. */
export type XbContent = ReactElement | (() => Promise<ReactElement>);

export interface XbRouteOptions extends Omit<RouteOptions, 'content'> {
  /** Drawn around the content, and around the notice if the content fails. */
  frame: (content: ReactNode) => ReactNode;
  /** Drawn around the notice only. */
  noticeFrame?: (notice: ReactNode) => ReactNode;
  /** Called once the content has loaded. Returning false drops the route. */
  beforeOpen?: (() => boolean) | undefined;
}

const loading = new WeakSet<Navigator>();

/**
 * Content is loaded before the route opens, so that it enters at its full size. Nothing blocks a second tap in that
 * time, so a second load on the same navigator is dropped.
 */
export async function openXbRoute<T>(
  navigator: Navigator,
  content: XbContent,
  { frame, noticeFrame, beforeOpen, ...options }: XbRouteOptions,
): Promise<T | undefined> {
  if (typeof content === 'function') {
    if (loading.has(navigator)) return undefined;
    loading.add(navigator);
    content = await content().catch((error: unknown) => <LoadFailure error={error} />);
    loading.delete(navigator);
  }
  if (beforeOpen?.() === false) return undefined;
  const guarded = <XbErrorBoundary frame={noticeFrame}>{content}</XbErrorBoundary>;
  return navigator.push<T>({ ...options, content: <XbBrandTheme>{frame(guarded)}</XbBrandTheme> });
}

function LoadFailure({ error }: { error: unknown }): never {
  throw error;
}
