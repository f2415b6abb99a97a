/** Native switch, checkbox, radio button and slider, styled for the app. */
import css from './Switch.module.css';

interface Labelled {
  /** Accessible name, for a control without a visible label. */
  label?: string | undefined;
}

interface ToggleProps extends Labelled {
  value: boolean;
  /** The control is disabled if omitted. */
  onChanged?: ((value: boolean) => void) | undefined;
}

export function Switch({ value, onChanged, label }: ToggleProps) {
  return (
    <input
      type="checkbox"
      role="switch"
      className={css.switch}
      aria-label={label}
      checked={value}
      disabled={!onChanged}
      onChange={(event) => onChanged?.(event.currentTarget.checked)}
    />
  );
}

export function CommonCheckBox({ value, onChanged, label, isCircle }: ToggleProps & { isCircle?: boolean }) {
  return (
    <input
      type="checkbox"
      className={css.checkBox}
      data-circle={isCircle || undefined}
      aria-label={label}
      checked={value}
      disabled={!onChanged}
      onChange={(event) => onChanged?.(event.currentTarget.checked)}
    />
  );
}

interface RadioProps extends Labelled {
  isSelected: boolean;
  onSelected?: (() => void) | undefined;
  /** The same for all radio buttons of a group, so that arrow keys move between them. */
  group?: string | undefined;
}

export function Radio({ isSelected, onSelected, group, label }: RadioProps) {
  return (
    <input
      type="radio"
      className={css.radio}
      name={group}
      aria-label={label}
      checked={isSelected}
      disabled={!onSelected}
      onChange={onSelected}
    />
  );
}

interface SliderProps {
  label: string;
  value: number;
  min: number;
  max: number;
  step?: number | undefined;
  onChanged?: ((value: number) => void) | undefined;
}

export function Slider({ label, value, min, max, step, onChanged }: SliderProps) {
  return (
    <input
      type="range"
      className={css.slider}
      aria-label={label}
      min={min}
      max={max}
      step={step ?? 'any'}
      value={value}
      disabled={!onChanged}
      style={{ '--share': (value - min) / (max - min) }}
      onChange={(event) => onChanged?.(event.currentTarget.valueAsNumber)}
    />
  );
}
