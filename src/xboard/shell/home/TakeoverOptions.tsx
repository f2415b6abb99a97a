/** The switches for the two ways to take traffic over. */
import lanIcon from '@material-design-icons/svg/outlined/lan.svg?raw';
import shuffleIcon from '@material-design-icons/svg/round/shuffle.svg?raw';
import { useAtom, type WritableAtom } from 'jotai';
import { Switch } from '../../../widgets/control/Switch.tsx';
import { Icon } from '../../../widgets/Icon.tsx';
import { XbTakeoverAdapter } from '../core-adapters.ts';
import css from './cards.module.css';

/**
 * Each row is bound to its own atom and knows nothing of the other, so this component does not
 * make the two choices exclusive.
 */
export function TakeoverOptions() {
  return (
    <>
      <TakeoverRow icon={shuffleIcon} title="系统代理" setting={XbTakeoverAdapter.systemProxy} />
      <hr className={css.divider} />
      <TakeoverRow icon={lanIcon} title="虚拟网卡 (TUN)" setting={XbTakeoverAdapter.tun} />
    </>
  );
}

interface TakeoverRowProps {
  icon: string;
  title: string;
  /**
   * Takes the new boolean itself, not an updater function, and returns nothing, so the row has no
   * result to wait for.
   */
  setting: WritableAtom<boolean, [boolean], void>;
}

/**
 * Keeps no copy of the setting. The switch is fed from the atom and writes back to it, so a change
 * made elsewhere shows up here as well.
 */
function TakeoverRow({ icon, title, setting }: TakeoverRowProps) {
  const [value, setValue] = useAtom(setting);
  return (
    <label className={css.row}>
      <span className={css.square}>
        <Icon svg={icon} />
      </span>
      <span className={css.texts}>
        <span className={css.title}>{title}</span>
      </span>
      <Switch value={value} onChanged={setValue} />
    </label>
  );
}
