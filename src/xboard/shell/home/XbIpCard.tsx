/** The exit IP address and its country, with a button to check again. */
import publicIcon from '@material-design-icons/svg/filled/public.svg?raw';
import refreshIcon from '@material-design-icons/svg/round/refresh.svg?raw';
import { useAtomValue, useSetAtom } from 'jotai';
import { countryFlag } from '../../../common/display-text.ts';
import { Icon } from '../../../widgets/Icon.tsx';
import { XbSpinner } from '../../widgets/XbSpinner.tsx';
import { XbNetworkAdapter } from '../core-adapters.ts';
import { countryNameOf, splitFlag } from './card-texts.ts';
import css from './cards.module.css';

/**
 * Whether or not it is embedded, the row has the same content; only the data-card attribute
 * differs. An address in ipInfo wins over the loading text, so "检测中…" and "检测失败" appear only when
 * there is none.
 */
export function XbIpCard({ isEmbedded }: { isEmbedded?: boolean }) {
  const { isLoading, ipInfo } = useAtomValue(XbNetworkAdapter.ipStatus);
  const recheck = useSetAtom(XbNetworkAdapter.recheck);
  // A missing ipInfo becomes two empty strings, so the checks below need to test only for empty
  // text: no country in brackets, and a muted title.
  const { ip = '', countryCode = '' } = ipInfo ?? {};
  // Passing the result through splitFlag keeps only a real flag emoji; anything else gives null
  // and the globe icon takes its place.
  const { flag } = splitFlag(countryFlag(countryCode));
  // During a check the button drops its handler and says aria-disabled, but does not use disabled,
  // so it keeps the keyboard focus.
  return (
    <div className={css.row} data-card={!isEmbedded || undefined}>
      <span className={css.square}>{flag ?? <Icon svg={publicIcon} />}</span>
      <span className={css.texts}>
        <span className={css.subtitle}>出口 IP{countryCode && ` (${countryNameOf(countryCode)})`}</span>
        <span className={css.title} data-muted={!ip || undefined}>
          {ip || (isLoading ? '检测中…' : '检测失败')}
        </span>
      </span>
      <button
        type="button"
        className={css.trailing}
        aria-label="重新检测出口 IP"
        aria-disabled={isLoading || undefined}
        onClick={isLoading ? undefined : recheck}
      >
        {isLoading ? <XbSpinner size={16} /> : <Icon svg={refreshIcon} />}
      </button>
    </div>
  );
}
