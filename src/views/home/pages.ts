/** The pages of the home screen and their icons. All but the dashboard are loaded on demand. */
import dashboardIcon from '@material-design-icons/svg/filled/space_dashboard.svg?raw';
import profilesIcon from '@material-design-icons/svg/filled/folder.svg?raw';
import proxiesIcon from '@material-design-icons/svg/filled/article.svg?raw';
import toolsIcon from '@material-design-icons/svg/filled/construction.svg?raw';
import { onDemand } from '../../common/on-demand.ts';
import type { PageLabel } from '../../models/navigation-item.ts';
import { DashboardView } from '../dashboard/DashboardView.tsx';
import { morePages, type Page } from '../tools/more-pages.ts';

/**
 * The Record type demands an entry for each PageLabel, so HomePages and Destinations can index it
 * without a check. Key order has no effect on the bar, which follows the navigation items. The
 * dashboard is imported statically because HomePages falls back to it; the import functions of the
 * others pick the named component out of its module.
 */
export const pages: Readonly<Record<PageLabel, Page>> = {
  dashboard: { icon: dashboardIcon, View: DashboardView },
  proxies: {
    icon: proxiesIcon,
    View: onDemand(async () => (await import('../proxies/ProxiesView.tsx')).ProxiesView),
  },
  profiles: {
    icon: profilesIcon,
    View: onDemand(async () => (await import('../profiles/ProfilesView.tsx')).ProfilesView),
  },
  ...morePages,
  tools: {
    icon: toolsIcon,
    View: onDemand(async () => (await import('../tools/ToolsView.tsx')).ToolsView),
  },
};
