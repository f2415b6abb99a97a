/** The settings sheet opened by a card with a switch. */
import type { ReactNode } from 'react';
import { ListView, Section } from '../../widgets/list/Section.tsx';
import { AdaptiveSheetScaffold } from '../../widgets/page/AdaptiveSheetScaffold.tsx';
import {
  BypassDomainItem,
  SystemProxyItem,
  TunStackItem,
  VPNItem,
  VpnSystemProxyItem,
} from '../config/NetworkListView.tsx';

export type OptionSheetName = 'tun' | 'systemProxy' | 'vpn';

/**
 * The elements are created once, when the module loads, and reused each time a sheet opens; their
 * state still belongs to each mount. Entries with several rows are arrays, so each row needs a
 * key. The `Record` type makes a new sheet name without rows a compile error.
 */
const rows: Readonly<Record<OptionSheetName, ReactNode>> = {
  tun: <TunStackItem />,
  systemProxy: [<SystemProxyItem key="proxy" />, <BypassDomainItem key="bypass" />],
  vpn: [<VPNItem key="vpn" />, <VpnSystemProxyItem key="proxy" />, <TunStackItem key="stack" />],
};

export function OptionSheet({ title, name }: { title: string; name: OptionSheetName }) {
  return (
    <AdaptiveSheetScaffold title={title}>
      <ListView>
        <Section>{rows[name]}</Section>
      </ListView>
    </AdaptiveSheetScaffold>
  );
}
