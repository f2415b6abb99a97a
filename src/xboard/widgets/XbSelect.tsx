/** A drop-down that looks like the panel's text fields. */
import expand from '@material-design-icons/svg/round/expand_more.svg?raw';
import { Icon } from '../../widgets/Icon.tsx';
import css from './XbSelect.module.css';

interface XbSelectProps {
  /** The accessible name. It is also shown while nothing is selected. */
  name: string;
  /**
   * Must hold no duplicates, because each option is its own React key and also the string that
   * comes back from the select.
   */
  options: readonly string[];
  value: string | undefined;
  onChanged: (value: string) => void;
  textOf?: (option: string) => string;
}

export function XbSelect({ name, options, value, onChanged, textOf = String }: XbSelectProps) {
  // An undefined value turns into `''`, which matches the extra option that carries the name. That
  // option is disabled and hidden, so the closed field shows it but nobody can pick it, and it
  // goes once a value is set.
  return (
    <div className={css.field} data-empty={value === undefined || undefined}>
      <select
        aria-label={name}
        value={value ?? ''}
        onChange={(event) => onChanged(event.currentTarget.value)}
      >
        {value === undefined && (
          <option value="" disabled hidden>
            {name}
          </option>
        )}
        {options.map((option) => (
          <option key={option} value={option}>
            {textOf(option)}
          </option>
        ))}
      </select>
      <Icon svg={expand} size={20} />
    </div>
  );
}
