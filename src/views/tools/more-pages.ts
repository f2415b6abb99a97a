/** The home screen's pages that the tools page offers when they do not fit in the bar. */
import requestsIcon from '@material-design-icons/svg/filled/view_timeline.svg?raw';
import connectionsIcon from '@material-design-icons/svg/filled/ballot.svg?raw';
import resourcesIcon from '@material-design-icons/svg/filled/storage.svg?raw';
import logsIcon from '@material-design-icons/svg/filled/adb.svg?raw';
import type { ComponentType } from 'react';
import { onDemand } from '../../common/on-demand.ts';
import type { PageLabel } from '../../models/navigation-item.ts';

/**
 * `icon` holds SVG markup rather than a URL, because the icons are imported with `?raw`.
 */
export interface Page {
  icon: string;
  View: ComponentType;
}

/**
 * Each view is imported inside its callback; a static import would load the view together with
 * this module. `satisfies` rejects keys that are not a `PageLabel`, but keeps the exact keys in
 * the type, so `morePages.logs` is not possibly undefined as it would be with a `Partial`
 * annotation.
 */
export const morePages = {
  requests: {
    icon: requestsIcon,
    View: onDemand(async () => (await import('../activity/RequestsView.tsx')).RequestsView),
  },
  connections: {
    icon: connectionsIcon,
    View: onDemand(async () => (await import('../activity/ConnectionsView.tsx')).ConnectionsView),
  },
  resources: {
    icon: resourcesIcon,
    View: onDemand(async () => (await import('../config/ResourcesView.tsx')).ResourcesView),
  },
  logs: {
    icon: logsIcon,
    View: onDemand(async () => (await import('../activity/LogsView.tsx')).LogsView),
  },
} satisfies Partial<Record<PageLabel, Page>>;
