/** Basic configuration: the core settings that override every profile. */
import lanIcon from '@material-design-icons/svg/filled/device_hub.svg?raw';
import memoryIcon from '@material-design-icons/svg/filled/memory.svg?raw';
import timelineIcon from '@material-design-icons/svg/filled/timeline.svg?raw';
import portIcon from '@material-design-icons/svg/outlined/adjust.svg?raw';
import controllerIcon from '@material-design-icons/svg/outlined/api.svg?raw';
import delayIcon from '@material-design-icons/svg/outlined/compress.svg?raw';
import agentIcon from '@material-design-icons/svg/outlined/computer.svg?raw';
import dnsIcon from '@material-design-icons/svg/outlined/dns.svg?raw';
import concurrentIcon from '@material-design-icons/svg/outlined/double_arrow.svg?raw';
import logIcon from '@material-design-icons/svg/outlined/info.svg?raw';
import processIcon from '@material-design-icons/svg/outlined/polymer.svg?raw';
import hostsIcon from '@material-design-icons/svg/outlined/view_list.svg?raw';
import ipv6Icon from '@material-design-icons/svg/outlined/water.svg?raw';
import { useAtomValue } from 'jotai';
import { field } from '../../common/field.ts';
import { isUrl } from '../../common/http/url.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { LogLevel } from '../../models/log.ts';
import { AppSettingProps } from '../../models/settings.ts';
import {
  appSettingProvider,
  networkSettingProvider,
  patchBraskConfigProvider,
} from '../../providers/settings.ts';
import { useDialogs } from '../../widgets/dialog/dialogs.tsx';
import { Icon } from '../../widgets/Icon.tsx';
import { ListItem } from '../../widgets/list/ListItem.tsx';
import { ListView, Section } from '../../widgets/list/Section.tsx';
import { MapSetting, OptionsSetting, SwitchSetting, TextSetting } from '../../widgets/list/setting-rows.tsx';
import { CommonScaffold } from '../../widgets/page/CommonScaffold.tsx';
import { useApplyWhenClosed } from '../use-apply-when-closed.ts';
import { PortDialog } from './PortDialog.tsx';

/** Some servers choose the subscription format by user agent. `null` means the app's own. */
const userAgents = [null, 'brask-desk/v2.4.2', 'brask-pocket/0.19.23'];

/**
 * The atom behind most rows below. The exceptions are `appendSystemDns`, which is part of the
 * network settings, and the test URL, which is part of the app settings.
 */
const patch = patchBraskConfigProvider;

/**
 * The setting rows are each bound to one field, so the page has no save button and no form state.
 * Switches with `on` and `off` are for fields that hold a word instead of a boolean:
 * `findProcessMode` becomes `always` or `off`, for example. Those words are the setting's actual
 * values, and `TrackerInfoItem` compares with `always`, so they mustn't be changed or translated
 * like the titles. In the user agent row, `textOf` turns the `null` option into readable text,
 * while `null` remains the stored value.
 */
export function ConfigView() {
  const texts = useAppLocalizations();
  useApplyWhenClosed();
  return (
    <CommonScaffold title={texts.basicConfig}>
      <ListView>
        <Section>
          <OptionsSetting
            field={field(patch, 'logLevel')}
            icon={logIcon}
            title={texts.logLevel}
            options={LogLevel.names}
          />
          <OptionsSetting
            field={field(patch, 'globalUa')}
            icon={agentIcon}
            title="UA"
            options={userAgents}
            textOf={(agent) => agent ?? texts.defaultText}
          />
          <TestUrlItem />
          <PortItem />
          <MapSetting
            field={field(patch, 'hosts')}
            icon={hostsIcon}
            title="Hosts"
            subtitle={texts.hostsDesc}
          />
          <SwitchSetting
            field={field(patch, 'ipv6')}
            icon={ipv6Icon}
            title="IPv6"
            subtitle={texts.ipv6Desc}
          />
          <SwitchSetting
            field={field(patch, 'allowLan')}
            icon={lanIcon}
            title={texts.allowLan}
            subtitle={texts.allowLanDesc}
          />
          <SwitchSetting
            field={field(patch, 'unifiedDelay')}
            icon={delayIcon}
            title={texts.unifiedDelay}
            subtitle={texts.unifiedDelayDesc}
          />
          <SwitchSetting
            field={field(networkSettingProvider, 'appendSystemDns')}
            icon={dnsIcon}
            title={texts.appendSystemDns}
            subtitle={texts.appendSystemDnsTip}
          />
          <SwitchSetting
            field={field(patch, 'findProcessMode')}
            on="always"
            off="off"
            icon={processIcon}
            title={texts.findProcessMode}
            subtitle={texts.findProcessModeDesc}
          />
          <SwitchSetting
            field={field(patch, 'tcpConcurrent')}
            icon={concurrentIcon}
            title={texts.tcpConcurrent}
            subtitle={texts.tcpConcurrentDesc}
          />
          <SwitchSetting
            field={field(patch, 'geodataLoader')}
            on="memconservative"
            off="standard"
            icon={memoryIcon}
            title={texts.geodataLoader}
            subtitle={texts.geodataLoaderDesc}
          />
          <SwitchSetting
            field={field(patch, 'externalController')}
            on="open"
            off="close"
            icon={controllerIcon}
            title={texts.externalController}
            subtitle={texts.externalControllerDesc}
          />
        </Section>
      </ListView>
    </CommonScaffold>
  );
}

/**
 * Separate from `ConfigView` because its field needs a validator and a value to reset to.
 */
function TestUrlItem() {
  const texts = useAppLocalizations();
  // Returns the message to show, or `undefined` if the text is acceptable. The empty text is
  // tested first to get its own message, since `isUrl` alone would lead to the general one about
  // URLs. The text isn't trimmed here.
  const problemOf = (text: string) => {
    if (text === '') return texts.emptyTip(texts.testUrl);
    return isUrl(text) ? undefined : texts.urlTip(texts.testUrl);
  };
  // `resetValue` is taken from newly created default settings instead of being repeated here, so
  // it follows the model if the default URL changes.
  return (
    <TextSetting
      field={field(appSettingProvider, 'testUrl')}
      icon={timelineIcon}
      title={texts.testUrl}
      validator={problemOf}
      resetValue={AppSettingProps().testUrl}
    />
  );
}

/**
 * A plain list item instead of one of the setting rows, because the port is edited in a dialog of
 * its own. The dialog gets no props and its result is ignored, so it has to store the change
 * itself.
 */
function PortItem() {
  const texts = useAppLocalizations();
  const { show } = useDialogs();
  // Subscribes to the port, so the subtitle follows when the setting changes. Jotai tells atoms
  // apart by identity, so calling `field` during rendering relies on it returning the same atom
  // for the same arguments.
  const port = useAtomValue(field(patch, 'mixedPort'));
  return (
    <ListItem
      leading={<Icon svg={portIcon} />}
      title={texts.port}
      subtitle={port}
      onPressed={() => void show(<PortDialog />)}
    />
  );
}
