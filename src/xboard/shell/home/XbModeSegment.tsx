/** The choice between the two proxy modes. */
import publicIcon from '@material-design-icons/svg/filled/public.svg?raw';
import boltIcon from '@material-design-icons/svg/round/bolt.svg?raw';
import { useAtom } from 'jotai';
import { Icon } from '../../../widgets/Icon.tsx';
import { XbModeAdapter } from '../core-adapters.ts';
import css from './XbModeSegment.module.css';

/**
 * The array order is the order on screen. The const assertion keeps the modes as literal types, so
 * setMode gets 'smart' or 'global' and not any string.
 */
const modes = [
  { mode: 'smart', label: '智能', icon: boltIcon },
  { mode: 'global', label: '全局', icon: publicIcon },
] as const;

/** A guest sees it dimmed, but may use it. */
export function XbModeSegment({ isGuest }: { isGuest: boolean }) {
  // This is the same atom that HomeTab sets to smart when it finds direct mode, so the pressed
  // button follows that change too. The guest flag only sets an attribute for styling; the click
  // handlers stay.
  const [current, setMode] = useAtom(XbModeAdapter.mode);
  return (
    <div
      className={css.segment}
      role="group"
      aria-label="代理模式"
      data-mode={current}
      data-dimmed={isGuest || undefined}
    >
      {modes.map(({ mode, label, icon }) => (
        <button
          key={mode}
          type="button"
          className={css.pill}
          aria-pressed={mode === current}
          onClick={() => setMode(mode)}
        >
          <Icon svg={icon} size={18} />
          {label}
        </button>
      ))}
    </div>
  );
}
