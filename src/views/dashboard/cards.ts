/** All dashboard cards, in the order in which they are offered. */
import type { ComponentType } from 'react';
import { host } from '../../../bridge/client.ts';
import type { AppLocalizations } from '../../l10n/localizations.ts';
import type { DashboardWidget } from '../../models/settings.ts';
import { IntranetIP, MemoryInfo, NetworkDetectionCard } from './DeviceCards.tsx';
import { OutboundMode, OutboundModeV2 } from './OutboundModeCards.tsx';
import { SystemProxyButton, TUNButton, VpnButton } from './QuickOptionCards.tsx';
import { NetworkSpeed, TrafficUsage } from './TrafficCards.tsx';

/**
 * What the dashboard and the sheet for adding cards need to know to place and label a card without
 * rendering it first.
 */
interface DashboardCardInfo {
  Card: ComponentType;
  /** The grid has eight columns on a phone screen. */
  columns: 4 | 8;
  /** If omitted, the card is available on every platform. */
  system?: 'phone' | 'desktop';
  /**
   * A function, because the texts are only available while rendering and depend on the language.
   */
  nameOf: (texts: AppLocalizations) => string;
}

/**
 * The `Record` type requires an entry for each `DashboardWidget`, so lookups by card name need no
 * check for undefined. Reordering the entries changes the order in which cards are offered.
 */
export const dashboardCards: Readonly<Record<DashboardWidget, DashboardCardInfo>> = {
  networkSpeed: { Card: NetworkSpeed, columns: 8, nameOf: (texts) => texts.networkSpeed },
  outboundModeV2: { Card: OutboundModeV2, columns: 8, nameOf: (texts) => texts.outboundMode },
  outboundMode: { Card: OutboundMode, columns: 4, nameOf: (texts) => texts.outboundMode },
  trafficUsage: { Card: TrafficUsage, columns: 4, nameOf: (texts) => texts.trafficUsage },
  networkDetection: { Card: NetworkDetectionCard, columns: 4, nameOf: (texts) => texts.networkDetection },
  tunButton: { Card: TUNButton, columns: 4, system: 'desktop', nameOf: (texts) => texts.tun },
  vpnButton: { Card: VpnButton, columns: 4, system: 'phone', nameOf: () => 'VPN' },
  systemProxyButton: {
    Card: SystemProxyButton,
    columns: 4,
    system: 'desktop',
    nameOf: (texts) => texts.systemProxy,
  },
  intranetIp: { Card: IntranetIP, columns: 4, nameOf: (texts) => texts.intranetIP },
  memoryInfo: { Card: MemoryInfo, columns: 4, nameOf: (texts) => texts.memoryInfo },
};

/** Filters `cards` down to those available on this platform. */
export function offeredCards(cards: readonly DashboardWidget[]): DashboardWidget[] {
  // Every platform other than Android counts as desktop. The platform is read on each call, not
  // when the module loads.
  const system = host.facts.platform === 'android' ? 'phone' : 'desktop';
  // A card without `system` takes the current one and so passes. On a desktop, `memoryInfo`
  // compares desktop with desktop and stays, while `vpnButton` compares phone with desktop and is
  // dropped. The order of `cards` is kept.
  return cards.filter((card) => (dashboardCards[card].system ?? system) === system);
}
