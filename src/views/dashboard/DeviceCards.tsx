/** Cards: memory usage, local IP address, and public IP address with its country. */
import devicesIcon from '@material-design-icons/svg/filled/devices.svg?raw';
import infoIcon from '@material-design-icons/svg/outlined/info.svg?raw';
import memoryIcon from '@material-design-icons/svg/filled/memory.svg?raw';
import networkIcon from '@material-design-icons/svg/filled/network_check.svg?raw';
import { useAtomValue } from 'jotai';
import { countryFlag } from '../../common/display-text.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { trafficShow } from '../../models/traffic.ts';
import { showMessage } from '../../navigation/messages.ts';
import { localIpProvider } from '../../providers/device.ts';
import { networkDetectionProvider } from '../../providers/network-detection.ts';
import { Memory, memoryProvider } from '../../providers/polled.ts';
import { IconButton } from '../../widgets/control/Button.tsx';
import { FadeBox } from '../../widgets/FadeBox.tsx';
import { Icon } from '../../widgets/Icon.tsx';
import { CommonCircleLoading } from '../../widgets/status/CommonCircleLoading.tsx';
import { TooltipText } from '../../widgets/TooltipText.tsx';
import { CardValue, DashboardCard } from './DashboardCard.tsx';
import css from './DeviceCards.module.css';

/**
 * Pressing the card requests a garbage collection and does not wait for it. The new figure arrives
 * through `memoryProvider`.
 */
export function MemoryInfo() {
  const { value, unit } = trafficShow(useAtomValue(memoryProvider));
  const texts = useAppLocalizations();
  return (
    <DashboardCard
      rows={1}
      info={{ icon: memoryIcon, label: texts.memoryInfo }}
      onPressed={() => void Memory.forceGc()}
    >
      <CardValue>
        <span>{value}</span>
        <span>{unit}</span>
      </CardValue>
    </DashboardCard>
  );
}

/**
 * `Address` only tells null from text, so the case without a network is turned into a message
 * here.
 */
export function IntranetIP() {
  const address = useAtomValue(localIpProvider);
  const texts = useAppLocalizations();
  return (
    <DashboardCard rows={1} info={{ icon: devicesIcon, label: texts.intranetIP }}>
      <CardValue>
        <Address text={address === '' ? texts.noNetwork : address} />
      </CardValue>
    </DashboardCard>
  );
}

/**
 * A known address wins over the other states, so it stays visible while a new detection is
 * loading. Without one, loading passes null and shows the spinner, and a finished detection shows
 * the timeout text in the error look. For example, `isLoading: false` with `ipInfo: null` gives
 * the timeout text.
 */
export function NetworkDetectionCard() {
  const { isLoading, ipInfo } = useAtomValue(networkDetectionProvider);
  const texts = useAppLocalizations();
  const explain = () => void showMessage(texts.detectionTip, { title: texts.tip, cancelable: false });
  // No `info` is passed, because this card builds its own header: the icon gives way to a flag
  // once the country is known, and the tip button sits at the end.
  return (
    <DashboardCard rows={1}>
      <div className={css.header}>
        {ipInfo ? (
          <span className={css.flag}>{countryFlag(ipInfo.countryCode)}</span>
        ) : (
          <Icon svg={networkIcon} size={20} />
        )}
        <span className={css.label}>
          <TooltipText>{texts.networkDetection}</TooltipText>
        </span>
        <IconButton icon={infoIcon} label={texts.tip} isCompact onPressed={explain} />
      </div>
      <CardValue>
        <Address text={ipInfo?.ip ?? (isLoading ? null : texts.timeout)} isError={!ipInfo && !isLoading} />
      </CardValue>
    </DashboardCard>
  );
}

/** Shows a spinner while `text` is null. */
function Address({ text, isError }: { text: string | null; isError?: boolean }) {
  // The text doubles as the id of the fade, so a new address counts as new content, while a render
  // with the same text does not. Null has no text and uses an empty id. `isError || undefined`
  // leaves the attribute out when there is no error; React would write `false` as the string
  // "false", which a bare `[data-error]` selector still matches.
  return (
    <div className={css.address}>
      <FadeBox id={text ?? ''} kind="through" align="start">
        {text === null ? (
          <span className={css.loading}>
            <CommonCircleLoading />
          </span>
        ) : (
          <span className={css.text} data-error={isError || undefined}>
            <TooltipText>{text}</TooltipText>
          </span>
        )}
      </FadeBox>
    </div>
  );
}
