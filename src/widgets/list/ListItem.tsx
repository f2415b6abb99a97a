/** A settings row: plain, or with a switch, checkbox or radio button. */
import type { KeyboardEvent, MouseEvent, ReactNode, Ref } from 'react';
import { Pressable } from '../card/Pressable.tsx';
import { CommonCheckBox, Radio, Switch } from '../control/Switch.tsx';
import css from './ListItem.module.css';

export interface RowProps {
  leading?: ReactNode;
  title: ReactNode;
  subtitle?: ReactNode;
  /** Gap between the leading part and the title, in pixels. */
  titleGap?: number | undefined;
  /** Vertical padding, in pixels. */
  minPadding?: number | undefined;
  /** In pixels. */
  minHeight?: number | undefined;
}

interface ListItemProps extends RowProps {
  trailing?: ReactNode;
  /** Moves the trailing part to a line of its own when a word would not fit beside it. */
  isWrapping?: boolean;
  onPressed?: (() => void) | undefined;
  ref?: Ref<HTMLDivElement>;
}

export function ListItem({ isWrapping, onPressed, ref, ...row }: ListItemProps) {
  return (
    <div ref={ref} className={css.item} data-wrapping={isWrapping || undefined} style={rowStyle(row)}>
      <Pressable onPressed={onPressed}>
        <RowParts {...row} />
      </Pressable>
    </div>
  );
}

interface ToggleItemProps extends RowProps {
  value: boolean;
  onChanged?: ((value: boolean) => void) | undefined;
}

export function SwitchItem({ value, onChanged, ...row }: ToggleItemProps) {
  return (
    <label className={css.item} data-toggle style={rowStyle(row)}>
      <RowParts {...row} trailing={<Switch value={value} onChanged={onChanged} />} />
    </label>
  );
}

export function CheckboxItem({ value, onChanged, ...row }: ToggleItemProps) {
  return (
    <label className={css.item} data-toggle style={rowStyle(row)}>
      <RowParts {...row} trailing={<CommonCheckBox value={value} onChanged={onChanged} />} />
    </label>
  );
}

interface RadioItemProps extends RowProps {
  isSelected: boolean;
  /** Also called when the selected row is tapped again. */
  onSelected?: (() => void) | undefined;
  /** The same for all rows of a group, so that arrow keys move between them. */
  group: string;
  trailing?: ReactNode;
}

export function RadioItem({ isSelected, onSelected, group, ...row }: RadioItemProps) {
  const radio = <Radio isSelected={isSelected} onSelected={onSelected} group={group} />;
  // A selected radio button fires no change event. A tap on the label bubbles up twice, so only count the click from
  // the input.
  const pickAgain = ({ target }: MouseEvent) => {
    if (isSelected && target instanceof HTMLInputElement) onSelected?.();
  };
  // The space bar does not fire a click on a selected radio button either.
  const pickAgainByKey = (event: KeyboardEvent) => {
    if (!isSelected || event.key !== ' ' || !(event.target instanceof HTMLInputElement)) return;
    event.preventDefault();
    onSelected?.();
  };
  return (
    <label className={css.item} style={rowStyle(row)} onClick={pickAgain} onKeyUp={pickAgainByKey}>
      <RowParts titleGap={8} {...row} leading={radio} />
    </label>
  );
}

/** The parts of a row, in the layout of `.item`. */
export function RowParts({ leading, title, subtitle, trailing }: RowProps & { trailing?: ReactNode }) {
  return (
    <>
      {leading && <span className={css.leading}>{leading}</span>}
      <span className={css.texts}>
        <span className={css.title}>{title}</span>
        {subtitle && <span className={css.subtitle}>{subtitle}</span>}
      </span>
      {trailing && <span className={css.trailing}>{trailing}</span>}
    </>
  );
}

export const rowClass = css.item!;

export function rowStyle({ titleGap, minPadding, minHeight, subtitle }: RowProps) {
  return {
    columnGap: titleGap,
    paddingBlock: minPadding,
    minHeight: minHeight ?? (subtitle ? 72 : undefined),
  };
}
