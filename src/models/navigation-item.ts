/** The app's pages, and the bars and lists in which each appears. */
import { choice, type Of } from '../../values/record.ts';

export const PageLabel = choice('PageLabel', [
  'dashboard',
  'proxies',
  'profiles',
  'tools',
  'logs',
  'requests',
  'resources',
  'connections',
]);
export type PageLabel = Of<typeof PageLabel>;

/** The bottom bar of a narrow window, the rail of a wide one, or the list on the tools page. */
type NavigationItemMode = 'mobile' | 'desktop' | 'more';

export interface NavigationItem {
  readonly label: PageLabel;
  /** The l10n key of the page's description. */
  readonly description: 'requestsDesc' | 'connectionsDesc' | 'resourcesDesc' | 'logsDesc' | null;
  /** Whether the page keeps its state while another is shown. */
  readonly keep: boolean;
  /** An item with no modes is hidden. */
  readonly modes: readonly NavigationItemMode[];
}

export function navigationItems(shown: { hasProxies: boolean; openLogs: boolean }): NavigationItem[] {
  const bars = ['mobile', 'desktop'] as const;
  const further = ['desktop', 'more'] as const;
  return [
    { label: 'dashboard', description: null, keep: false, modes: bars },
    { label: 'proxies', description: null, keep: true, modes: shown.hasProxies ? bars : [] },
    { label: 'profiles', description: null, keep: true, modes: bars },
    { label: 'requests', description: 'requestsDesc', keep: true, modes: further },
    { label: 'connections', description: 'connectionsDesc', keep: true, modes: further },
    { label: 'resources', description: 'resourcesDesc', keep: true, modes: ['more'] },
    { label: 'logs', description: 'logsDesc', keep: true, modes: shown.openLogs ? further : [] },
    { label: 'tools', description: null, keep: true, modes: bars },
  ];
}
