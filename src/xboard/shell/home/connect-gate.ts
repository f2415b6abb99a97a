/** Whether a tap on the orb may connect. */
import hourglassIcon from '@material-design-icons/svg/round/hourglass_top.svg?raw';
import infoIcon from '@material-design-icons/svg/outlined/info.svg?raw';
import warningIcon from '@material-design-icons/svg/round/warning_amber.svg?raw';
import { atom } from 'jotai';
import { currentProfileProvider } from '../../../providers/current-profile.ts';
import { loadingProvider } from '../../../providers/screen-state.ts';
import { activeProfileIdProvider } from '../../../providers/setup-input.ts';
import { authStateProvider } from '../../state.ts';
import { diskFullText } from '../../subscription/disk-space.ts';
import { isDiskFullProvider, isSyncingProvider } from '../../subscription/sync.ts';
import { XbNodesAdapter } from '../nodes/node-groups.ts';

const blocks = {
  notLoggedIn: { message: '请先登录账号后再连接', icon: infoIcon },
  preparing: { message: '正在准备线路，请稍候…', icon: hourglassIcon },
  diskFull: { message: diskFullText, icon: warningIcon },
  noNodes: { message: '当前无可用线路，请前往「节点」刷新或购买套餐', icon: warningIcon },
};

/** Why a connect cannot succeed now; null when it may go on. */
export const connectBlockProvider = atom((get) => {
  if (get(authStateProvider) !== 'authenticated') return blocks.notLoggedIn;
  if (get(XbNodesAdapter.groups).length > 0) return null;
  // The groups come from the core. Until it has the profile and has reported them, connecting is what brings them.
  const profile = get(currentProfileProvider);
  if (profile && (get(activeProfileIdProvider) !== profile.id || get(loadingProvider('proxies'))))
    return null;
  if (get(isSyncingProvider)) return blocks.preparing;
  return get(isDiskFullProvider) ? blocks.diskFull : blocks.noNodes;
});

/** For a start that did not come from the orb and found no profile. */
export const noProfileReasonProvider = atom((get) => (get(connectBlockProvider) ?? blocks.noNodes).message);
