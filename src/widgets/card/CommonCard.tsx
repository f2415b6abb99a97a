/** The app's card, and the option cards built on it. */
import check from '@material-design-icons/svg/filled/check.svg?raw';
import type { CSSProperties, ReactNode } from 'react';
import { Icon } from '../Icon.tsx';
import { InfoHeader, type Info } from './InfoHeader.tsx';
import { Pressable } from './Pressable.tsx';
import css from './CommonCard.module.css';

interface CommonCardProps {
  type?: 'plain' | 'filled';
  /** Shows a header above the content. */
  info?: Info;
  isSelected?: boolean;
  isError?: boolean;
  onPressed?: (() => void) | undefined;
  /** Accessible name, for a card whose text is not a good one. */
  label?: string;
  /** Overlay shown while the card is selected. */
  selectMark?: ReactNode;
  /** Pixels, or a CSS `border-radius` string to set each corner. */
  radius?: number | string;
  padding?: number;
  /** Fades and scales in when first shown. */
  isEntering?: boolean;
  children: ReactNode;
}

export function CommonCard({ type = 'plain', radius = 14, padding = 0, ...card }: CommonCardProps) {
  const {
    info,
    isSelected = false,
    isError = false,
    onPressed,
    label,
    selectMark,
    isEntering,
    children,
  } = card;
  const style: CSSProperties = { borderRadius: radius, padding };
  return (
    <div
      className={css.card}
      data-filled={type === 'filled' || undefined}
      data-selected={isSelected || undefined}
      data-error={isError || undefined}
      data-entering={isEntering || undefined}
      style={style}
    >
      <Pressable onPressed={onPressed} label={label} isSelected={isSelected || undefined}>
        {info && <InfoHeader info={info} isOverContent />}
        {children}
      </Pressable>
      {isSelected && selectMark && <div className={css.mark}>{selectMark}</div>}
    </div>
  );
}

/** The standard check mark of a selected card. */
export function SelectIcon() {
  return (
    <span className={css.check}>
      <Icon svg={check} size={16} />
    </span>
  );
}

interface OptionCardProps {
  isSelected: boolean;
  onPressed: () => void;
}

export function SettingInfoCard({ info, ...card }: OptionCardProps & { info: Info }) {
  return (
    <CommonCard {...card} padding={12}>
      <span className={css.option}>
        {info.icon && (
          <span className={css.icon}>
            <Icon svg={info.icon} size={20} />
          </span>
        )}
        {info.label}
      </span>
    </CommonCard>
  );
}

export function SettingTextCard({ text, ...card }: OptionCardProps & { text: string }) {
  return <SettingInfoCard {...card} info={{ label: text }} />;
}
