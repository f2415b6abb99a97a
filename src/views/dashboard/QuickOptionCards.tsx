/** Cards with a switch and a sheet of related settings: TUN, system proxy, VPN. */
import chartIcon from '@material-design-icons/svg/filled/stacked_line_chart.svg?raw';
import shuffleIcon from '@material-design-icons/svg/filled/shuffle.svg?raw';
import { useAtom } from 'jotai';
import type { Holder } from '../../common/atoms.ts';
import { field } from '../../common/field.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import {
  networkSettingProvider,
  patchBraskConfigProvider,
  vpnSettingProvider,
} from '../../providers/settings.ts';
import type { Info } from '../../widgets/card/InfoHeader.tsx';
import { Switch } from '../../widgets/control/Switch.tsx';
import { useShowSheet } from '../../widgets/page/sheets.tsx';
import { TooltipText } from '../../widgets/TooltipText.tsx';
import { DashboardCard } from './DashboardCard.tsx';
import type { OptionSheetName } from './OptionSheet.tsx';
import css from './QuickOptionCards.module.css';

export function TUNButton() {
  const { tun } = useAppLocalizations();
  // Two steps reach the nested switch: first the `tun` object in the config, then its `enable`
  // flag.
  const enable = field(field(patchBraskConfigProvider, 'tun'), 'enable');
  return <QuickOptionCard info={{ icon: chartIcon, label: tun }} field={enable} sheet="tun" />;
}

export function SystemProxyButton() {
  const { systemProxy } = useAppLocalizations();
  const enable = field(networkSettingProvider, 'systemProxy');
  return (
    <QuickOptionCard info={{ icon: shuffleIcon, label: systemProxy }} field={enable} sheet="systemProxy" />
  );
}

/**
 * The name is the same in every language, so it is not looked up in the texts. The card's entry in
 * `dashboardCards` does likewise.
 */
export function VpnButton() {
  const enable = field(vpnSettingProvider, 'enable');
  return <QuickOptionCard info={{ icon: chartIcon, label: 'VPN' }} field={enable} sheet="vpn" />;
}

interface QuickOptionCardProps {
  info: Info;
  /**
   * Readable and writable, since the switch both shows the value and sets it.
   */
  field: Holder<boolean>;
  sheet: OptionSheetName;
}

/**
 * Shared body of the three cards. They differ only in header, setting and sheet name. The `field`
 * prop is renamed to `enable` because it would otherwise hide the imported `field` function.
 */
function QuickOptionCard({ info, field: enable, sheet }: QuickOptionCardProps) {
  const [isOn, setOn] = useAtom(enable);
  const texts = useAppLocalizations();
  const showSheet = useShowSheet();
  // The sheet's module is loaded on the first press. The import of `OptionSheetName` at the top is
  // type-only and vanishes in the build, so it does not pull the module in early.
  const openOptions = async () => {
    const { OptionSheet } = await import('./OptionSheet.tsx');
    await showSheet(<OptionSheet title={info.label} name={sheet} />);
  };
  // The card and the switch are separate targets: the switch changes the setting, and a press
  // elsewhere on the card opens the options.
  return (
    <DashboardCard rows={1} info={info} onPressed={() => void openOptions()}>
      <div className={css.row}>
        <span className={css.options}>
          <TooltipText lines={2}>{texts.options}</TooltipText>
        </span>
        <Switch label={info.label} value={isOn} onChanged={setOn} />
      </div>
    </DashboardCard>
  );
}
