/** Rows and option cards that each edit a single field of a stored record. */
import { useAtom } from 'jotai';
import type { Holder } from '../../common/atoms.ts';
import { SettingInfoCard } from '../card/CommonCard.tsx';
import type { Validator } from '../dialog/InputDialog.tsx';
import { Icon } from '../Icon.tsx';
import { ListInputPage, MapInputPage } from '../page/ListInputPage.tsx';
import { SwitchItem } from './ListItem.tsx';
import { InputItem, OpenItem, OptionsItem } from './OpenItem.tsx';
import { ListHeader } from './Section.tsx';
import css from './setting-rows.module.css';

/**
 * `T` is the type of the stored value; the components below pair it with a matching editor.
 */
interface SettingProps<T> {
  /** Create it with `field(provider, name)`. */
  field: Holder<T>;
  /** Also the title of the page or dialog that the row opens. */
  title: string;
  /**
   * Omitted by the option and text rows, which show the current value in its place.
   */
  subtitle?: string;
  icon?: string;
}

/**
 * Picks just the props that the row components share, so callers can pass their remaining props
 * whole. Without an icon, `leading` stays undefined.
 */
const rowOf = ({ title, subtitle, icon }: Omit<SettingProps<never>, 'field'>) => ({
  title,
  subtitle,
  leading: icon && <Icon svg={icon} />,
});

/** A non-boolean field must specify which values mean on and off. */
type SwitchValues<T> = [T] extends [boolean] ? object : { on: NoInfer<T>; off: NoInfer<T> };

export function SwitchSetting<T>(props: SettingProps<T> & SwitchValues<T>) {
  // The defaults serve boolean fields, which may leave out `on` and `off`. Both are widened to
  // `unknown` because the conditional type can't be resolved while `T` is still generic.
  const { field, on = true, off = false, ...row }: SettingProps<T> & { on?: unknown; off?: unknown } = props;
  const [value, set] = useAtom(field);
  // Passed as an updater function, so that the value is stored as it is even if `T` were itself a
  // function type.
  const change = (isOn: boolean) => set(() => (isOn ? on : off) as T);
  // Anything other than `on` shows as off, not just `off`. With on "a" and off "b", a stored "c"
  // appears off, and switching on replaces it with "a".
  return <SwitchItem {...rowOf(row)} value={value === on} onChanged={change} />;
}

interface OptionsSettingProps<T> extends Omit<SettingProps<T>, 'subtitle'> {
  options: readonly T[];
  textOf?: (option: T) => string;
}

/**
 * `textOf` labels both the row's subtitle and the dialog's options, so the two agree.
 */
export function OptionsSetting<T>({ field, options, textOf = String, ...row }: OptionsSettingProps<T>) {
  const [value, set] = useAtom(field);
  return (
    <OptionsItem
      {...rowOf({ ...row, subtitle: textOf(value) })}
      dialog={{ title: row.title, options, value, textOf }}
      onChanged={(option) => set(() => option)}
    />
  );
}

interface TextSettingProps extends Omit<SettingProps<string>, 'subtitle'> {
  validator?: Validator;
  /** The default value that "Reset" restores. */
  resetValue?: string;
}

/**
 * The stored string is both the subtitle and the dialog's initial value. `set` can be passed
 * directly here because a string can't be mistaken for an updater.
 */
export function TextSetting({ field, validator, resetValue, ...row }: TextSettingProps) {
  const [value, set] = useAtom(field);
  return (
    <InputItem
      {...rowOf({ ...row, subtitle: value })}
      dialog={{ title: row.title, hint: row.title, value, validator, resetValue }}
      onChanged={set}
    />
  );
}

/**
 * The page edits a list and hands the result back on closing. Without a result the field is left
 * alone, but an empty array is truthy, so removing all entries is saved.
 */
export function ListSetting({ field, ...row }: SettingProps<readonly string[]>) {
  const [items, set] = useAtom(field);
  return (
    <OpenItem<readonly string[]>
      {...rowOf(row)}
      page={<ListInputPage title={row.title} items={items} />}
      onClosed={(edited) => edited && set(edited)}
    />
  );
}

/**
 * Works like `ListSetting`; an empty map is truthy too and gets stored.
 */
export function MapSetting({ field, ...row }: SettingProps<ReadonlyMap<string, string>>) {
  const [map, set] = useAtom(field);
  return (
    <OpenItem<ReadonlyMap<string, string>>
      {...rowOf(row)}
      page={<MapInputPage title={row.title} map={map} />}
      onClosed={(edited) => edited && set(edited)}
    />
  );
}

interface OptionCardsProps<T> {
  field: Holder<T>;
  title: string;
  /**
   * Their `String` forms serve as React keys and must be distinct. The selected card is found with
   * `===`, so an equal but separate object wouldn't be highlighted.
   */
  options: readonly T[];
  textOf: (option: T) => string;
  /**
   * If absent, the card's info has no `icon` property at all, rather than an undefined one.
   */
  iconOf?: (option: T) => string;
}

/** A section for a sheet of settings: a card for each option, side by side. */
export function CardsSetting<T>({ isFirst, ...cards }: OptionCardsProps<T> & { isFirst?: boolean }) {
  return (
    <section>
      <ListHeader title={cards.title} isFirst={isFirst} />
      <div className={css.inset}>
        <OptionCards {...cards} />
      </div>
    </section>
  );
}

/** The same cards without a header; the title is for screen readers. */
export function OptionCards<T>({ field, title, options, textOf, iconOf }: OptionCardsProps<T>) {
  const [value, set] = useAtom(field);
  return (
    <div className={css.cards} role="group" aria-label={title}>
      {options.map((option) => (
        <div key={String(option)} className={css.card}>
          <SettingInfoCard
            info={{ label: textOf(option), ...(iconOf && { icon: iconOf(option) }) }}
            isSelected={option === value}
            onPressed={() => set(() => option)}
          />
        </div>
      ))}
    </div>
  );
}
