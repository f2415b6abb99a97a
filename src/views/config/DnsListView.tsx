/** DNS settings, and the switch that makes them override the profile's. */
import { field } from '../../common/field.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { DnsMode } from '../../models/core-settings.ts';
import { overrideDnsProvider, patchBraskConfigProvider } from '../../providers/settings.ts';
import { ListView, Section } from '../../widgets/list/Section.tsx';
import {
  ListSetting,
  MapSetting,
  OptionsSetting,
  SwitchSetting,
  TextSetting,
} from '../../widgets/list/setting-rows.tsx';

/**
 * The dns part of the patch settings, shared by both sections below. Rows narrow it once more with
 * field, so a row is tied to a single key such as dns.listen, and this page needs no save step of
 * its own.
 */
const dns = field(patchBraskConfigProvider, 'dns');
/**
 * Built on top of dns, so a path here runs from the settings through dns to fallbackFilter. Both
 * constants are evaluated when the module loads, which is why dns has to be declared first.
 */
const filter = field(dns, 'fallbackFilter');

/**
 * The override switch has a provider of its own, outside the patch settings. Its value is not read
 * here, so both sections are shown and can be edited while the override is off.
 */
export function DnsListView() {
  const texts = useAppLocalizations();
  return (
    <ListView>
      <SwitchSetting field={overrideDnsProvider} title={texts.overrideDns} subtitle={texts.overrideDnsDesc} />
      <DnsOptions />
      <FallbackFilterOptions />
    </ListView>
  );
}

/**
 * The two text rows, listen and fakeIpRange, go through FilledTextSetting because they must not be
 * blank. The list and map rows get no validator.
 */
function DnsOptions() {
  const texts = useAppLocalizations();
  return (
    <Section title={texts.options}>
      <SwitchSetting field={field(dns, 'enable')} title={texts.status} subtitle={texts.statusDesc} />
      <FilledTextSetting field={field(dns, 'listen')} title={texts.listen} />
      <SwitchSetting field={field(dns, 'useHosts')} title={texts.useHosts} />
      <SwitchSetting field={field(dns, 'useSystemHosts')} title={texts.useSystemHosts} />
      <SwitchSetting field={field(dns, 'ipv6')} title="IPv6" />
      <SwitchSetting
        field={field(dns, 'respectRules')}
        title={texts.respectRules}
        subtitle={texts.respectRulesDesc}
      />
      <SwitchSetting field={field(dns, 'preferH3')} title="PreferH3" subtitle={texts.preferH3Desc} />
      <OptionsSetting field={field(dns, 'enhancedMode')} title={texts.dnsMode} options={DnsMode.names} />
      <FilledTextSetting field={field(dns, 'fakeIpRange')} title={texts.fakeipRange} />
      <ListSetting field={field(dns, 'fakeIpFilter')} title={texts.fakeipFilter} />
      <ListSetting
        field={field(dns, 'defaultNameserver')}
        title={texts.defaultNameserver}
        subtitle={texts.defaultNameserverDesc}
      />
      <MapSetting
        field={field(dns, 'nameserverPolicy')}
        title={texts.nameserverPolicy}
        subtitle={texts.nameserverPolicyDesc}
      />
      <ListSetting
        field={field(dns, 'nameserver')}
        title={texts.nameserver}
        subtitle={texts.nameserverDesc}
      />
      <ListSetting field={field(dns, 'fallback')} title={texts.fallback} subtitle={texts.fallbackDesc} />
      <ListSetting
        field={field(dns, 'proxyServerNameserver')}
        title={texts.proxyNameserver}
        subtitle={texts.proxyNameserverDesc}
      />
    </Section>
  );
}

/**
 * Works like DnsOptions but one level deeper: the Geoip switch, for example, is bound to
 * dns.fallbackFilter.geoip.
 */
function FallbackFilterOptions() {
  const texts = useAppLocalizations();
  return (
    <Section title={texts.fallbackFilter}>
      <SwitchSetting field={field(filter, 'geoip')} title="Geoip" />
      <FilledTextSetting field={field(filter, 'geoipCode')} title={texts.geoipCode} />
      <ListSetting field={field(filter, 'geosite')} title="Geosite" />
      <ListSetting field={field(filter, 'ipcidr')} title={texts.ipcidr} />
      <ListSetting field={field(filter, 'domain')} title={texts.domain} />
    </Section>
  );
}

/** A text setting that must not be empty. */
function FilledTextSetting(props: Pick<Parameters<typeof TextSetting>[0], 'field' | 'title'>) {
  const texts = useAppLocalizations();
  // A validator returns undefined for acceptable text and a message otherwise. Only the empty
  // string is falsy, so "0" or a single space passes. The validator comes after the spread, and
  // the props type leaves it out, so callers cannot replace the check.
  return <TextSetting {...props} validator={(text) => (text ? undefined : texts.emptyTip(props.title))} />;
}
