/** The list of tutorials, or the reason why there is none. */
import chevronIcon from '@material-design-icons/svg/filled/chevron_right.svg?raw';
import articleIcon from '@material-design-icons/svg/outlined/article.svg?raw';
import bookIcon from '@material-design-icons/svg/outlined/menu_book.svg?raw';
import cloudOffIcon from '@material-design-icons/svg/round/cloud_off.svg?raw';
import refreshIcon from '@material-design-icons/svg/round/refresh.svg?raw';
import { useAtom, useAtomValue } from 'jotai';
import { useNavigator } from '../../../navigation/NavigatorView.tsx';
import { Pressable } from '../../../widgets/card/Pressable.tsx';
import { Icon } from '../../../widgets/Icon.tsx';
import type { XbTutorial } from '../../panel/models.ts';
import type { XbDomainError } from '../../panel/results.ts';
import { tutorialsProvider } from '../../panel/tutorials.ts';
import { authStateProvider } from '../../state.ts';
import { formatXbDate } from '../../util/format.ts';
import { PullToRefresh } from '../../widgets/PullToRefresh.tsx';
import { pushXbPage, XbBrandScaffold, XbScrollView } from '../../widgets/XbBrandScaffold.tsx';
import { XbEmptyState } from '../../widgets/XbEmptyState.tsx';
import { XbIconBadge, XbListCard } from '../../widgets/XbListCard.tsx';
import { XbSkeletonView } from '../../widgets/XbSkeletonView.tsx';
import { SignInPrompt } from './SignInPrompt.tsx';
import css from './TutorialListPage.module.css';

/**
 * `Body` is mounted only after a sign-in, so a guest does not trigger the list request, and a
 * sign-out takes the loaded list off the screen.
 */
export function TutorialListPage() {
  const isSignedIn = useAtomValue(authStateProvider) === 'authenticated';
  return <XbBrandScaffold title="使用教程">{isSignedIn ? <Body /> : <SignInPrompt />}</XbBrandScaffold>;
}

/**
 * The load's status picks the view: skeleton, failure or list. A missing value counts as an empty
 * list, so `List` does not have to deal with undefined.
 */
function Body() {
  const [{ status, value = [], reason }, load] = useAtom(tutorialsProvider);
  // The status alone decides, so the skeleton also replaces a list that was already on screen if a
  // reload sets the status back to pending.
  if (status === 'pending') return <XbSkeletonView kind="list" />;
  // Pulling down, the retry button and the refresh button of the empty list share this function;
  // its result is dropped because the provider's state carries the outcome.
  const reload = () => void load();
  return (
    <PullToRefresh onRefresh={reload}>
      {status === 'rejected' ? (
        <Failure error={reason} onRetry={reload} />
      ) : (
        <List tutorials={value} onRefresh={reload} />
      )}
    </PullToRefresh>
  );
}

/**
 * Turns the error into advice the user can act on; an undefined error falls through to the general
 * text.
 */
function Failure({ error, onRetry }: { error: XbDomainError | undefined; onRetry: () => void }) {
  // Checked first and shown without a retry button, since repeating the request with the expired
  // session would not help.
  if (error?.$kind === 'XbUnauthorized') return <SignInPrompt title="登录已过期，请重新登录" />;
  // Both checks are needed: only a network error whose own kind is 'timeout' gets the timeout
  // text, and other network errors are shown as a general failure.
  const isTimeout = error?.$kind === 'XbNetwork' && error.kind === 'timeout';
  return (
    <XbEmptyState
      icon={cloudOffIcon}
      isError
      title={isTimeout ? '加载超时' : '教程加载失败'}
      message={isTimeout ? '等待时间较长，请重试。' : '暂时无法加载，请稍后重试。'}
      action={{ label: '重试', icon: refreshIcon, onPressed: onRetry }}
    />
  );
}

/**
 * An empty list is a successful result, so it gets a refresh button and neutral wording instead of
 * the error style.
 */
function List({ tutorials, onRefresh }: { tutorials: readonly XbTutorial[]; onRefresh: () => void }) {
  if (tutorials.length === 0)
    return (
      <XbEmptyState
        icon={bookIcon}
        title="暂无使用教程"
        message="教程正在准备中，请稍后再来看看。"
        action={{ label: '刷新', icon: refreshIcon, onPressed: onRefresh }}
      />
    );
  return (
    <XbScrollView>
      <div className={css.list}>
        <XbListCard>
          {tutorials.map((tutorial) => (
            <Row key={tutorial.id} {...tutorial} />
          ))}
        </XbListCard>
      </div>
    </XbScrollView>
  );
}

/**
 * Takes the tutorial's fields as props; only the id goes on to the detail page, which loads the
 * body itself.
 */
function Row({ id, title, updatedAt }: XbTutorial) {
  const navigator = useNavigator();
  // The detail page is imported when a row is pressed, so showing the list does not need the
  // reader's code. `pushXbPage` gets the function, not a finished element, and the id is taken
  // from this row's closure.
  const load = () =>
    import('./TutorialDetailPage.tsx').then(({ TutorialDetailPage }) => <TutorialDetailPage id={id} />);
  return (
    <div className={css.row}>
      <Pressable onPressed={() => void pushXbPage(navigator, load)}>
        <XbIconBadge
          icon={articleIcon}
          size={38}
          radius={11}
          iconSize={19}
          background="var(--xb-fill)"
          color="currentcolor"
        />
        <div className={css.texts}>
          <div className={css.title}>{title}</div>
          <div className={css.date}>更新于 {formatXbDate(updatedAt)}</div>
        </div>
        <Icon svg={chevronIcon} size={20} />
      </Pressable>
    </div>
  );
}
