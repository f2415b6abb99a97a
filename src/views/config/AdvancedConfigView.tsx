/** Advanced configuration: links to the network, on-demand, DNS, added rules and scripts pages. */
import dnsIcon from '@material-design-icons/svg/filled/dns.svg?raw';
import rulesIcon from '@material-design-icons/svg/filled/library_books.svg?raw';
import resetIcon from '@material-design-icons/svg/filled/replay.svg?raw';
import scriptIcon from '@material-design-icons/svg/filled/rocket.svg?raw';
import onDemandIcon from '@material-design-icons/svg/filled/ssid_chart.svg?raw';
import networkIcon from '@material-design-icons/svg/filled/vpn_key.svg?raw';
import { useSetAtom } from 'jotai';
import { field } from '../../common/field.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { Dns } from '../../models/core-settings.ts';
import { showMessage } from '../../navigation/messages.ts';
import { patchBraskConfigProvider } from '../../providers/settings.ts';
import { IconButton } from '../../widgets/control/Button.tsx';
import { Icon } from '../../widgets/Icon.tsx';
import { OpenItem } from '../../widgets/list/OpenItem.tsx';
import { ListView, Section } from '../../widgets/list/Section.tsx';
import { CommonScaffold } from '../../widgets/page/CommonScaffold.tsx';
import { AddedRulesView } from './AddedRulesView.tsx';
import { DnsListView } from './DnsListView.tsx';
import { NetworkListView } from './NetworkListView.tsx';
import { OnDemandView } from './OnDemandView.tsx';
import { ScriptsView } from './ScriptsView.tsx';

/**
 * Each entry only creates the element of its page, and React doesn't run a page's component until
 * `OpenItem` renders it. `AddedRulesView` brings its own scaffold, while the network and DNS lists
 * get theirs from the small wrappers below. A new entry must therefore point to something that
 * includes a `CommonScaffold`, or the opened page would have no title.
 */
export function AdvancedConfigView() {
  const texts = useAppLocalizations();
  return (
    <CommonScaffold title={texts.advancedConfig}>
      <ListView>
        <Section>
          <OpenItem
            leading={<Icon svg={networkIcon} />}
            title={texts.network}
            subtitle={texts.networkDesc}
            page={<NetworkPage />}
          />
          <OpenItem
            leading={<Icon svg={onDemandIcon} />}
            title={texts.onDemand}
            subtitle={texts.onDemandDesc}
            page={<OnDemandView />}
          />
          <OpenItem
            leading={<Icon svg={dnsIcon} />}
            title="DNS"
            subtitle={texts.dnsDesc}
            page={<DnsPage />}
          />
          <OpenItem
            leading={<Icon svg={rulesIcon} />}
            title={texts.addedRules}
            subtitle={texts.controlGlobalAddedRules}
            page={<AddedRulesView />}
          />
          <OpenItem
            leading={<Icon svg={scriptIcon} />}
            title={texts.script}
            subtitle={texts.overrideScript}
            page={<ScriptsView />}
          />
        </Section>
      </ListView>
    </CommonScaffold>
  );
}

/**
 * Supplies the scaffold and title around `NetworkListView`. It has no actions, so unlike the DNS
 * page it offers no reset.
 */
function NetworkPage() {
  const texts = useAppLocalizations();
  return (
    <CommonScaffold title={texts.network}>
      <NetworkListView />
    </CommonScaffold>
  );
}

/**
 * Besides the scaffold, this adds a reset button for the DNS settings. The page and `DnsListView`
 * exchange no props.
 */
function DnsPage() {
  const texts = useAppLocalizations();
  // Bound to the `dns` field alone, and for writing only, so a change of the DNS settings doesn't
  // by itself render this wrapper again.
  const setDns = useSetAtom(field(patchBraskConfigProvider, 'dns'));
  // Replaces the whole DNS object with a new one holding the defaults of the model, so every
  // change made in the list is lost at once. That is why it asks first, and a falsy answer leaves
  // the settings as they are.
  const reset = async () => {
    if (await showMessage(texts.resetTip, { title: texts.reset })) setDns(Dns());
  };
  return (
    <CommonScaffold
      title="DNS"
      actions={<IconButton icon={resetIcon} label={texts.reset} onPressed={() => void reset()} />}
    >
      <DnsListView />
    </CommonScaffold>
  );
}
