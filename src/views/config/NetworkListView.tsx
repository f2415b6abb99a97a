/** Network settings: VPN, system proxy, TUN stack, routes. Some rows are also shown by the dashboard's cards. */
import { useAtomValue } from 'jotai';
import { field } from '../../common/field.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { RouteMode, TunStack } from '../../models/core-settings.ts';
import {
  networkSettingProvider,
  patchBraskConfigProvider,
  vpnSettingProvider,
} from '../../providers/settings.ts';
import { ListView, Section } from '../../widgets/list/Section.tsx';
import { ListSetting, OptionsSetting, SwitchSetting } from '../../widgets/list/setting-rows.tsx';

/**
 * The rows of this page write to three places: the VPN settings, the network settings and the tun
 * part of the core's patch settings. The section a row appears in does not tell which one it uses.
 */
const vpn = vpnSettingProvider;
const network = networkSettingProvider;
const tun = field(patchBraskConfigProvider, 'tun');

export function NetworkListView() {
  const texts = useAppLocalizations();
  // Read here, besides being bound to the row below, so that a change of mode renders the page
  // again and the address list appears or goes. The atom is looked up during render, which relies
  // on field returning the same atom for the same arguments; with a new one each time, jotai would
  // keep rendering.
  const routeMode = useAtomValue(field(network, 'routeMode'));
  return (
    <ListView>
      <VPNItem />
      <Section title="VPN">
        <VpnSystemProxyItem />
        <BypassDomainItem />
        <SwitchSetting
          field={field(vpn, 'allowBypass')}
          title={texts.allowBypass}
          subtitle={texts.allowBypassDesc}
        />
        <SwitchSetting field={field(vpn, 'ipv6')} title="IPv6" subtitle={texts.ipv6InboundDesc} />
        <SwitchSetting field={field(vpn, 'dnsHijacking')} title={texts.dnsHijacking} />
      </Section>
      <Section title={texts.options}>
        <TunStackItem />
        <OptionsSetting
          field={field(network, 'routeMode')}
          title={texts.routeMode}
          options={RouteMode.names}
          textOf={(mode) => texts[`routeMode_${mode}`]}
        />
        {routeMode === 'config' && (
          <ListSetting
            field={field(tun, 'routeAddress')}
            title={texts.routeAddress}
            subtitle={texts.routeAddressDesc}
          />
        )}
      </Section>
    </ListView>
  );
}

export function VPNItem() {
  const texts = useAppLocalizations();
  return <SwitchSetting field={field(vpn, 'enable')} title="VPN" subtitle={texts.vpnEnableDesc} />;
}

/**
 * Shows the same texts as SystemProxyItem but is bound to vpn.systemProxy instead of
 * network.systemProxy. The two values are separate, so the items are not interchangeable.
 */
export function VpnSystemProxyItem() {
  const texts = useAppLocalizations();
  return (
    <SwitchSetting
      field={field(vpn, 'systemProxy')}
      title={texts.systemProxy}
      subtitle={texts.systemProxyDesc}
    />
  );
}

/** The desktop system proxy setting, as opposed to the VPN's. */
export function SystemProxyItem() {
  const texts = useAppLocalizations();
  return (
    <SwitchSetting
      field={field(network, 'systemProxy')}
      title={texts.systemProxy}
      subtitle={texts.systemProxyDesc}
    />
  );
}

/**
 * Although the page lists this under VPN, the domains are stored in the network settings.
 */
export function BypassDomainItem() {
  const texts = useAppLocalizations();
  return (
    <ListSetting
      field={field(network, 'bypassDomain')}
      title={texts.bypassDomain}
      subtitle={texts.bypassDomainDesc}
    />
  );
}

/**
 * Bound to the same tun object as the route addresses, not to the VPN settings.
 */
export function TunStackItem() {
  const texts = useAppLocalizations();
  return <OptionsSetting field={field(tun, 'stack')} title={texts.stackMode} options={TunStack.names} />;
}
