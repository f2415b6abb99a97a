/** Small preview of the colour scheme generated from a seed colour. */
import pickerIcon from '@material-design-icons/svg/filled/colorize.svg?raw';
import { Theme } from '../../theme/Theme.tsx';
import { CommonCard, SelectIcon } from '../card/CommonCard.tsx';
import { Icon } from '../Icon.tsx';
import css from './ColorSchemeBox.module.css';

interface ColorSchemeBoxProps {
  /** 0xAARRGGBB. */
  color: number;
  /** Marks the entry for the system colours, as opposed to a custom colour. */
  isSystem?: boolean;
  /** Accessible name. */
  label: string;
  isSelected: boolean;
  onPressed: () => void;
}

export function ColorSchemeBox({ color, isSystem, label, isSelected, onPressed }: ColorSchemeBoxProps) {
  return (
    <Theme seed={color}>
      <div className={css.box}>
        <CommonCard
          label={label}
          padding={8}
          isSelected={isSelected}
          selectMark={<SelectIcon />}
          onPressed={onPressed}
        >
          <div className={css.colors} />
          {isSystem && (
            <span className={css.picker}>
              <Icon svg={pickerIcon} size={20} />
            </span>
          )}
        </CommonCard>
      </div>
    </Theme>
  );
}
