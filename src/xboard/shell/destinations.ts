/** The shell's destinations, in the order of the bar and the rail. All but the first are loaded on demand. */
import homeSelectedIcon from '@material-design-icons/svg/filled/home.svg?raw';
import mineSelectedIcon from '@material-design-icons/svg/filled/person.svg?raw';
import nodesSelectedIcon from '@material-design-icons/svg/filled/public.svg?raw';
import settingsSelectedIcon from '@material-design-icons/svg/filled/settings.svg?raw';
import homeIcon from '@material-design-icons/svg/outlined/home.svg?raw';
import mineIcon from '@material-design-icons/svg/outlined/person.svg?raw';
import nodesIcon from '@material-design-icons/svg/outlined/public.svg?raw';
import settingsIcon from '@material-design-icons/svg/outlined/settings.svg?raw';
import { onDemand } from '../../common/on-demand.ts';
import type { Destination } from './tab-props.ts';
import { HomeTab } from './home/HomeTab.tsx';

/**
 * HomeTab is imported directly, so it is there as soon as the shell is. The other entries give
 * onDemand a function, so building this array loads none of them, and each function picks the
 * named export out of its module. A direct import of one of these views would load it together
 * with the shell. Entries without isRailOnly leave it undefined, so code that reads it has to
 * treat undefined like false. Moving an entry changes its place in the navigation.
 */
export const shellDestinations: readonly Destination[] = [
  { id: 'home', label: '首页', icon: homeIcon, selectedIcon: homeSelectedIcon, View: HomeTab },
  {
    id: 'nodes',
    label: '节点',
    icon: nodesIcon,
    selectedIcon: nodesSelectedIcon,
    View: onDemand(async () => (await import('./nodes/NodesTab.tsx')).NodesTab),
  },
  {
    id: 'mine',
    label: '我的',
    icon: mineIcon,
    selectedIcon: mineSelectedIcon,
    View: onDemand(async () => (await import('./mine/MineTab.tsx')).MineTab),
  },
  {
    id: 'settings',
    label: '设置',
    icon: settingsIcon,
    selectedIcon: settingsSelectedIcon,
    View: onDemand(async () => (await import('./settings/XbSettingsPage.tsx')).XbSettingsTab),
    isRailOnly: true,
  },
];
