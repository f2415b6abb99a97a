/** The pages of the home screen, each with its icon. They are loaded when they are first shown. */
import connectionsIcon from '@material-design-icons/svg/filled/ballot.svg?raw';
import dashboardIcon from '@material-design-icons/svg/filled/space_dashboard.svg?raw';
import logsIcon from '@material-design-icons/svg/filled/adb.svg?raw';
import profilesIcon from '@material-design-icons/svg/filled/folder.svg?raw';
import proxiesIcon from '@material-design-icons/svg/filled/article.svg?raw';
import requestsIcon from '@material-design-icons/svg/filled/view_timeline.svg?raw';
import resourcesIcon from '@material-design-icons/svg/filled/storage.svg?raw';
import toolsIcon from '@material-design-icons/svg/filled/construction.svg?raw';
import { lazy, type ComponentType } from 'react';
import type { PageLabel } from '../../models/navigation-item.ts';
import { DashboardView } from '../dashboard/DashboardView.tsx';

interface Page {
  icon: string;
  View: ComponentType;
}

export const pages: Readonly<Record<PageLabel, Page>> = {
  dashboard: { icon: dashboardIcon, View: DashboardView },
  proxies: {
    icon: proxiesIcon,
    View: lazy(async () => ({ default: (await import('../proxies/ProxiesView.tsx')).ProxiesView })),
  },
  profiles: {
    icon: profilesIcon,
    View: lazy(async () => ({ default: (await import('../profiles/ProfilesView.tsx')).ProfilesView })),
  },
  requests: {
    icon: requestsIcon,
    View: lazy(async () => ({ default: (await import('../activity/RequestsView.tsx')).RequestsView })),
  },
  connections: {
    icon: connectionsIcon,
    View: lazy(async () => ({ default: (await import('../activity/ConnectionsView.tsx')).ConnectionsView })),
  },
  resources: {
    icon: resourcesIcon,
    View: lazy(async () => ({ default: (await import('../config/ResourcesView.tsx')).ResourcesView })),
  },
  logs: {
    icon: logsIcon,
    View: lazy(async () => ({ default: (await import('../activity/LogsView.tsx')).LogsView })),
  },
  tools: {
    icon: toolsIcon,
    View: lazy(async () => ({ default: (await import('../tools/ToolsView.tsx')).ToolsView })),
  },
};
