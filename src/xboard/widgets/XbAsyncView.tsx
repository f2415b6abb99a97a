/** The four states of a page that loads data: refreshing banner, placeholder, failure, data. */
import { useAtom, type WritableAtom } from 'jotai';
import { useState, type ReactNode } from 'react';
import type { Loaded } from '../../common/atoms.ts';
import { FadeBox } from '../../widgets/FadeBox.tsx';
import { xbErrorMessage } from '../panel/error-texts.ts';
import type { XbDomainError } from '../panel/results.ts';
import { PullToRefresh } from './PullToRefresh.tsx';
import { XbScrollView } from './XbBrandScaffold.tsx';
import { XbErrorRetry } from './XbEmptyState.tsx';
import { XbSkeletonView, type XbSkeletonKind } from './XbSkeletonView.tsx';
import { XbLoading, XbSyncBanner } from './XbSpinner.tsx';

interface Look {
  /** Shown for a failure that has no text of its own. */
  errorFallback: string;
  /** Without it, a spinner. */
  skeleton?: XbSkeletonKind | undefined;
}

interface XbAsyncViewProps extends Look {
  isLoading: boolean;
  isRetrying?: boolean;
  /** `null` or `undefined` if the last load succeeded. */
  error: unknown;
  onRetry: () => void;
  /** Called only when there is data to show. */
  children: () => ReactNode;
}

export function XbAsyncView({ isLoading, isRetrying, error, skeleton, ...props }: XbAsyncViewProps) {
  const state = isRetrying ? 'retrying' : isLoading ? 'loading' : error == null ? 'data' : 'error';
  const message = isPanelError(error) ? xbErrorMessage(error, props.errorFallback) : props.errorFallback;
  return (
    <FadeBox id={state} align="stretch" duration={280}>
      {state === 'retrying' && (
        <XbScrollView>
          <XbSyncBanner />
        </XbScrollView>
      )}
      {state === 'loading' && (skeleton ? <XbSkeletonView kind={skeleton} /> : <XbLoading />)}
      {state === 'error' && <XbErrorRetry message={message} onRetry={props.onRetry} />}
      {state === 'data' && props.children()}
    </FadeBox>
  );
}

const isPanelError = (error: unknown): error is XbDomainError =>
  error instanceof Object && '$kind' in error && String(error.$kind).startsWith('Xb');

interface XbLoadedViewProps<T> extends Look {
  /** Setting it loads it again. */
  source: WritableAtom<Loaded<T>, [], Promise<unknown>>;
  /** A reload that the user asked for shows the refreshing banner instead of the placeholder. */
  hasReloadBanner?: boolean;
  canPull?: boolean;
  children: (value: T) => ReactNode;
}

/** `XbAsyncView` for a loaded atom, with reloading by button and by pull. */
export function XbLoadedView<T>({ source, hasReloadBanner, canPull, ...props }: XbLoadedViewProps<T>) {
  const [{ status, value, reason }, load] = useAtom(source);
  const [reloads, setReloads] = useState(0);
  async function reload() {
    setReloads((count) => count + 1);
    // A failure is shown through the atom.
    await load().catch(() => {});
    setReloads((count) => count - 1);
  }
  // The banner takes over from the pull's indicator at once.
  const onPulled = hasReloadBanner ? () => void reload() : reload;
  return (
    <PullToRefresh onRefresh={canPull ? onPulled : undefined}>
      <XbAsyncView
        {...props}
        // A reload that the user did not ask for keeps the content and its scroll position.
        isLoading={status === 'pending' && (value === undefined || reloads > 0)}
        isRetrying={hasReloadBanner === true && reloads > 0 && status === 'pending'}
        error={status === 'rejected' ? (reason ?? status) : null}
        onRetry={() => void reload()}
      >
        {() => props.children(value as T)}
      </XbAsyncView>
    </PullToRefresh>
  );
}
