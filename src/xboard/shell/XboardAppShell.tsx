/** The branded home screen: its destinations in a narrow or wide layout, login expiry, and the update offer. */
import lockIcon from '@material-design-icons/svg/round/lock.svg?raw';
import { useAtomValue, useStore } from 'jotai';
import { useEffect, useEffectEvent, useRef, useState, useSyncExternalStore } from 'react';
import { commonPrint } from '../../common/app-log.ts';
import { Navigator } from '../../navigation/navigator.ts';
import { NavigatorView, useNavigator } from '../../navigation/NavigatorView.tsx';
import { isMobileViewProvider } from '../../providers/view.ts';
import { versionTexts } from '../config.ts';
import { showXbUpdateDialog } from '../pages/about/open-update.tsx';
import { authExpiryNoticeProvider, authStateProvider, availableUpdateProvider } from '../state.ts';
import { XbBrandTheme } from '../widgets/XbBrandTheme.tsx';
import { XbCenterToast } from '../widgets/XbCenterToast.tsx';
import { openLogin } from './account-forms/open-login.tsx';
import { DestinationPages } from './DestinationPages.tsx';
import { shellDestinations } from './destinations.ts';
import type { XbLine } from './nodes/node-groups.ts';
import type { Destination, DestinationId } from './tab-props.ts';
import { XbBottomBar } from './XbBottomBar.tsx';
import { XbNavRail } from './XbNavRail.tsx';
import css from './XboardAppShell.module.css';

interface XboardAppShellProps {
  destinations?: readonly Destination[];
  /** Opens the dialog that offers an update. */
  showUpdate?: typeof showXbUpdateDialog;
}

export function XboardAppShell({
  destinations = shellDestinations,
  showUpdate = showXbUpdateDialog,
}: XboardAppShellProps) {
  const isMobile = useAtomValue(isMobileViewProvider);
  const navigator = useShellNavigator();
  const isCovered = [useHasRoutes(navigator), useHasRoutes(navigator.outermost)].includes(true);
  const [chosen, setChosen] = useState<DestinationId>('home');
  const [nodeTarget, setNodeTarget] = useState<XbLine | null>(null);
  const offered = destinations.filter(({ isRailOnly }) => !(isMobile && isRailOnly));
  const current = offered.some(({ id }) => id === chosen) ? chosen : 'home';
  const goTo = (id: DestinationId) => {
    navigator.closeAll();
    setChosen(id);
  };
  useLoginExpiry(navigator, () => goTo('mine'));
  useEffect(() => commonPrint.log(`[XB-VERSION] ${versionTexts.app}`), []);

  const tabProps = {
    nodeTarget,
    onLogin: () => openLogin(navigator),
    onGoToMine: () => goTo('mine'),
    onOpenNodes(line: XbLine | null) {
      setNodeTarget(line && { ...line });
      goTo('nodes');
    },
    onOpenUpdate: useUpdateOffer(navigator, isCovered, showUpdate),
  };
  const choice = { destinations: offered, current, onSelected: goTo };

  // The brand theme stays inside the navigator: the app's own pages keep the app's colours.
  return (
    <div className={css.shell}>
      <XbBrandTheme>{!isMobile && <XbNavRail {...choice} />}</XbBrandTheme>
      <div className={css.area}>
        <NavigatorView navigator={navigator}>
          <XbBrandTheme>
            <div className={css.home}>
              <DestinationPages
                destinations={destinations}
                current={current}
                isCovered={isCovered}
                onSwiped={isMobile ? setChosen : undefined}
                tabProps={tabProps}
              />
              {isMobile && <XbBottomBar {...choice} />}
            </div>
          </XbBrandTheme>
        </NavigatorView>
      </div>
    </div>
  );
}

/** Both layouts share it, so tabs and open pages survive a rotation. Its pages cover the bar, but not the rail. */
function useShellNavigator(): Navigator {
  const root = useNavigator();
  return useState(() => new Navigator({ navigator: root, layer: root.home }))[0];
}

/** Tells the user when the panel has ended the session, unless they have signed in again meanwhile. */
function useLoginExpiry(navigator: Navigator, onExpired: () => void) {
  const store = useStore();
  const count = useAtomValue(authExpiryNoticeProvider);
  const notify = useEffectEvent(() => {
    if (store.get(authStateProvider) !== 'unauthenticated') return;
    // Closing the welcome dialog would count as declining, and closing a forced update would bypass it.
    navigator.outermost.closeDismissible();
    onExpired();
    XbCenterToast.show('登录已过期，请重新登录', { icon: lockIcon });
  });
  useEffect(() => {
    if (count > 0) notify();
  }, [count]);
}

/**
 * Offers an update once, when nothing covers the shell: neither now nor when the dialog has loaded, because the first
 * welcome may open meanwhile. Returns the function that offers it again.
 */
function useUpdateOffer(navigator: Navigator, isCovered: boolean, showUpdate: typeof showXbUpdateDialog) {
  const update = useAtomValue(availableUpdateProvider);
  const wasOffered = useRef(false);
  useEffect(() => {
    if (!update || isCovered || wasOffered.current) return;
    const isFree = () => !hasRoutes(navigator) && !hasRoutes(navigator.outermost);
    wasOffered.current = true;
    showUpdate(navigator, update, () => (wasOffered.current = isFree()));
  }, [update, isCovered, navigator, showUpdate]);
  return update ? () => showUpdate(navigator, update) : undefined;
}

const hasRoutes = ({ routes }: Navigator) => routes.get().length > 0;
const useHasRoutes = (navigator: Navigator) =>
  useSyncExternalStore(navigator.routes.listen, () => hasRoutes(navigator));
