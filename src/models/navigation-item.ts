/** The app's pages, and in which bars and lists each is offered. */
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

/** The bar of a narrow window, the rail of a wide one, or the list of further tools. */
export type NavigationItemMode = 'mobile' | 'desktop' | 'more';

export interface NavigationItem {
  readonly label: PageLabel;
  /** The key of a text about the page. */
  readonly description: 'requestsDesc' | 'connectionsDesc' | 'resourcesDesc' | 'logsDesc' | null;
  /** Whether the page stays as it is while another is shown. */
  readonly keep: boolean;
  /** An item without any is shown nowhere. */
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
