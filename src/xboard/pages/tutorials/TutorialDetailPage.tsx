/** Loads one tutorial, builds its document and shows it in the reader. */
import bookIcon from '@material-design-icons/svg/outlined/menu_book.svg?raw';
import refreshIcon from '@material-design-icons/svg/round/refresh.svg?raw';
import { useAtom, useAtomValue, useStore } from 'jotai';
import { useEffect, useState } from 'react';
import { host } from '../../../../bridge/client.ts';
import { useNavigator } from '../../../navigation/NavigatorView.tsx';
import { useTheme } from '../../../theme/Theme.tsx';
import { IconButton } from '../../../widgets/control/Button.tsx';
import { SentryBootstrap } from '../../crash-reports/reporter.ts';
import { buildTutorialHtml } from '../../html/tutorial-page.ts';
import type { XbTutorialDetail } from '../../panel/models.ts';
import { tutorialDetailProvider } from '../../panel/tutorials.ts';
import { apiEndpointProvider, authStateProvider, sessionRevisionProvider } from '../../state.ts';
import { normalizeSiteBase } from '../../util/site-base.ts';
import { XbLoadedView } from '../../widgets/XbAsyncView.tsx';
import { pushXbPage, XbBrandScaffold } from '../../widgets/XbBrandScaffold.tsx';
import { XbEmptyState } from '../../widgets/XbEmptyState.tsx';
import { XbLoading } from '../../widgets/XbSpinner.tsx';
import { SignInPrompt } from './SignInPrompt.tsx';
import { TutorialHtmlFallback } from './TutorialHtmlFallback.tsx';
import { ReaderError, TutorialWebView } from './TutorialWebView.tsx';

/**
 * A guest's page mounts neither the refresh button nor `Detail`, the two places here that use the
 * tutorial's provider, so without a sign-in this page asks for no tutorial.
 */
export function TutorialDetailPage({ id }: { id: bigint }) {
  const isSignedIn = useAtomValue(authStateProvider) === 'authenticated';
  // Every sign-in and sign-out removes the reader, so an old one cannot open anything in the next session.
  const session = useAtomValue(sessionRevisionProvider);
  return (
    <XbBrandScaffold title="教程详情" maxWidth={960} actions={isSignedIn && <RefreshButton id={id} />}>
      {isSignedIn ? <Detail key={session} id={id} /> : <SignInPrompt />}
    </XbBrandScaffold>
  );
}

/**
 * Uses the same provider as `Detail`, so a reload started here replaces what the reader below
 * shows without any callback between the two.
 */
function RefreshButton({ id }: { id: bigint }) {
  const [{ status }, reload] = useAtom(tutorialDetailProvider(id));
  // While a load is pending the button gets no handler, so repeated presses cannot start
  // overlapping loads.
  const onPressed = status === 'pending' ? undefined : () => void reload();
  return <IconButton icon={refreshIcon} label="刷新教程" onPressed={onPressed} />;
}

/**
 * The theme and the attempt form the reader's key: with light colours, a scale of 1 and no retry
 * it is "false,1,0", and a retry makes it "false,1,1". Either change mounts a new `Reader`, which
 * reads the endpoint again and builds its document from the start.
 */
function Detail({ id }: { id: bigint }) {
  const { dark, textScale } = useTheme();
  // Kept outside `Reader`, because the new key discards that component's own state.
  const [attempt, setAttempt] = useState(0);
  return (
    <XbLoadedView source={tutorialDetailProvider(id)} errorFallback="加载教程失败">
      {(detail) =>
        detail.bodyHtml.trim() ? (
          <Reader
            key={[dark, textScale, attempt].join()}
            id={id}
            detail={detail}
            onRetry={() => setAttempt(attempt + 1)}
          />
        ) : (
          <XbEmptyState icon={bookIcon} title="教程暂无内容" message="请稍后刷新重试。" />
        )
      }
    </XbLoadedView>
  );
}

const webViewPlatforms = ['android', 'windows', 'macos'];
/** The top-level domain is reserved and never resolves. */
const placeholderBase = 'https://tutorials.invalid/';

/**
 * The document is built before a view is chosen, since the web view and the fallback both need its
 * HTML. A failed build has its own error view here, while loading errors inside the frame are left
 * to `TutorialWebView`.
 */
function Reader({ id, detail, onRetry }: { id: bigint; detail: XbTutorialDetail; onRetry: () => void }) {
  const store = useStore();
  const navigator = useNavigator();
  // Read once: a fail-over must not reload the page under the user's eyes.
  const [endpoint] = useState(() => store.get(apiEndpointProvider));
  // The tutorial's own site comes first, then the endpoint in use, then the placeholder, so
  // relative links have a base to resolve against even when neither address can be normalized.
  const baseUrl = normalizeSiteBase(detail.siteBaseUrl) ?? normalizeSiteBase(endpoint) ?? placeholderBase;
  const pageUrl = `${baseUrl}#/docs/${id}`;
  const built = useDocument(detail.bodyHtml, baseUrl);
  if (built === 'building') return <XbLoading />;
  if (built === 'failed')
    return <ReaderError message="无法打开教程阅读器，请重试。" pageUrl={pageUrl} onRetry={onRetry} />;
  const content = { html: built.html, baseUrl };
  if (!webViewPlatforms.includes(host.facts.platform)) return <TutorialHtmlFallback {...content} />;
  // Another tutorial opens as a page on top of this one. The promise is handed back because the
  // link handler awaits it before it answers the frame.
  const open = (other: bigint) => pushXbPage(navigator, <TutorialDetailPage id={other} />);
  // The old document stays until a reload has brought another one.
  return <TutorialWebView key={content.html} {...content} pageUrl={pageUrl} onOpenTutorial={open} />;
}

/**
 * The state is not set back to 'building' when the inputs change, so the last document stays on
 * screen during a rebuild. If the rebuilt HTML is identical, the web view keeps its key and its
 * frame is not reloaded.
 */
function useDocument(article: string, baseUrl: string) {
  const { dark: isDark, textScale } = useTheme();
  const [built, setBuilt] = useState<{ html: string } | 'building' | 'failed'>('building');
  useEffect(() => {
    // Each run of the effect has its own flag, which its cleanup lowers. A slow build for an
    // earlier article therefore cannot overwrite the result of a later one.
    let isWanted = true;
    buildTutorialHtml(article, baseUrl, { isDark, textScale }).then(
      (html) => isWanted && setBuilt({ html }),
      (error: unknown) => {
        // Reported even if the result is no longer wanted; only the change of state depends on the
        // flag.
        SentryBootstrap.reportSwallowed(error, 'tutorial document');
        if (isWanted) setBuilt('failed');
      },
    );
    return () => void (isWanted = false);
  }, [article, baseUrl, isDark, textScale]);
  return built;
}
