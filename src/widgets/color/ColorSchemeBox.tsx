/** Small preview of the colours that one seed colour gives. */
import pickerIcon from '@material-design-icons/svg/filled/colorize.svg?raw';
import { Theme } from '../../theme/Theme.tsx';
import { CommonCard, SelectIcon } from '../card/CommonCard.tsx';
import { Icon } from '../Icon.tsx';
import css from './ColorSchemeBox.module.css';

interface ColorSchemeBoxProps {
  /** 0xAARRGGBB. */
  color: number;
  /** Stands for the colours of the system, not for a picked one. */
  isSystem?: boolean;
  /** What the colour is called. */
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
