/** The theme colours: select, add or delete one, choose the scheme variant, or reset to the defaults. */
import addIcon from '@material-design-icons/svg/filled/add.svg?raw';
import deleteIcon from '@material-design-icons/svg/filled/delete.svg?raw';
import colorsIcon from '@material-design-icons/svg/filled/palette.svg?raw';
import resetIcon from '@material-design-icons/svg/filled/replay.svg?raw';
import { useAtom } from 'jotai';
import { useLayoutEffect, useRef, useState, type ReactNode } from 'react';
import { equal } from '../../../values/equal.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { defaultTheme, SchemeVariant, type ThemeProps } from '../../models/settings.ts';
import { showMessage, showNotifier } from '../../navigation/messages.ts';
import { useBackGuard } from '../../navigation/NavigatorView.tsx';
import { themeSettingProvider } from '../../providers/settings.ts';
import { ColorSchemeBox } from '../../widgets/color/ColorSchemeBox.tsx';
import { Button, IconButton } from '../../widgets/control/Button.tsx';
import { useDialogs } from '../../widgets/dialog/dialogs.tsx';
import { useLongPress } from '../../widgets/long-press.ts';
import { ItemCard } from './ItemCard.tsx';
import { colorText, PaletteDialog } from './PaletteDialog.tsx';
import css from './PrimaryColorItem.module.css';

/**
 * The stored type allows `null` for the system colour, hence the assertion. This value is also the
 * fallback after a deletion and the colour handed to the box of the system cell.
 */
const defaultColor = defaultTheme.primaryColor!;
const { primaryColor, primaryColors, schemeVariant } = defaultTheme;
/**
 * Only these three fields are reset. Mode, pure black and text size keep their values.
 */
const defaultColors = { primaryColor, primaryColors, schemeVariant };

export function PrimaryColorItem() {
  const texts = useAppLocalizations();
  const [theme, setTheme] = useAtom(themeSettingProvider);
  // Merges into the theme as it is at the time of the write, not the one from the last render, so
  // a change made while a dialog was open is not overwritten.
  const change = (part: Partial<ThemeProps>) => setTheme((now) => ({ ...now, ...part }));
  const { choose, show } = useDialogs();
  /** The colour marked for deletion. */
  const [marked, setMarked] = useState<number | null>(null);
  // The system cell has the colour `null`, so a long press on it sets `null` and never starts
  // deletion. That cell therefore cannot be removed.
  const isDeleting = marked !== null;
  // While a colour is marked, going back only clears the mark and the page stays open. The guard
  // is off otherwise.
  useBackGuard(() => {
    setMarked(null);
    return false;
  }, isDeleting);

  const chooseVariant = async () => {
    const choice = await choose({
      title: texts.colorSchemes,
      options: SchemeVariant.names,
      value: theme.schemeVariant,
      // Builds the text key from the name, so 'vibrant' reads `texts.vibrantScheme`. A new variant
      // needs a text with a matching key.
      textOf: (variant) => texts[`${variant}Scheme`],
    });
    // The result is an object around the value, so a falsy result means that nothing was chosen.
    if (choice) change({ schemeVariant: choice.value });
  };
  const reset = async () => {
    if (await showMessage(texts.resetTip)) change(defaultColors);
  };
  const remove = async () => {
    // If the user declines, the mark stays and the delete button remains visible.
    if (marked === null || !(await showMessage(texts.deleteTip(texts.colorSchemes)))) return;
    // Removes from the current theme and then ends deletion mode, which brings back the normal
    // header actions and the add button.
    setTheme((now) => withoutColor(now, marked));
    setMarked(null);
  };
  const add = async () => {
    const color = await show<number>(<PaletteDialog />);
    // Cancelled. Black is 0, so a plain truth test would drop it.
    if (color === undefined) return;
    // Colours must be unique: selection and deletion compare by value, so two equal entries would
    // both look selected and both show a delete button. A new colour is appended but not selected.
    if (theme.primaryColors.includes(color)) showNotifier(texts.existsTip(texts.colorSchemes));
    else setTheme((now) => ({ ...now, primaryColors: [...now.primaryColors, color] }));
  };

  // In deletion mode the header offers just a way out. Otherwise it shows the current variant, and
  // the reset button only when there is something to reset.
  const actions = isDeleting ? (
    <Button type="filled" isCompact onPressed={() => setMarked(null)}>
      {texts.cancel}
    </Button>
  ) : (
    <span className={css.actions}>
      <Button type="filled" isCompact onPressed={() => void chooseVariant()}>
        {texts[`${theme.schemeVariant}Scheme`]}
      </Button>
      {!hasDefaultColors(theme) && (
        <IconButton
          icon={resetIcon}
          label={texts.reset}
          type="tonal"
          isCompact
          onPressed={() => void reset()}
        />
      )}
    </span>
  );
  // The leading `null` adds the system cell, which is not part of the stored list. It counts as
  // selected when `primaryColor` is `null` too.
  return (
    <ItemCard info={{ label: texts.themeColor, icon: colorsIcon }} actions={actions}>
      <ColorGrid>
        {[null, ...theme.primaryColors].map((color, index) => (
          <ColorCell
            key={`${color} ${index}`}
            color={color}
            isSelected={color === theme.primaryColor}
            onPressed={() => {
              // Choosing any cell also leaves deletion mode.
              setMarked(null);
              change({ primaryColor: color });
            }}
            onLongPress={() => setMarked(color)}
            onDeleted={isDeleting && color === marked ? () => void remove() : undefined}
          />
        ))}
        {!isDeleting && (
          <div className={css.add}>
            <IconButton icon={addIcon} label={texts.add} type="tonal" onPressed={() => void add()} />
          </div>
        )}
      </ColorGrid>
    </ItemCard>
  );
}

/**
 * Overlays the defaults on a copy of the theme, so all other fields are compared with themselves.
 * A dark mode setting, for example, does not make the reset button appear.
 */
const hasDefaultColors = (theme: ThemeProps) => equal(theme, { ...theme, ...defaultColors });

/**
 * Removes a colour. If it was active, falls back to the default colour, or to the system colour if that is gone too.
 */
function withoutColor(theme: ThemeProps, color: number): ThemeProps {
  // The colour must be in the list, because for a missing one `indexOf` gives -1, which
  // `toSpliced` counts from the end. The result is a new array, so the stored one is not mutated.
  const primaryColors = theme.primaryColors.toSpliced(theme.primaryColors.indexOf(color), 1);
  // Looks in the shortened list, so deleting the active default colour itself gives `null`, the
  // system colour.
  const next = primaryColors.includes(defaultColor) ? defaultColor : null;
  return {
    ...theme,
    primaryColors,
    primaryColor: theme.primaryColor === color ? next : theme.primaryColor,
  };
}

interface ColorCellProps {
  /** `null` is the system colour. */
  color: number | null;
  isSelected: boolean;
  onPressed: () => void;
  onLongPress: () => void;
  /** Shows the delete button if set. */
  onDeleted: (() => void) | undefined;
}

function ColorCell({ color, isSelected, onPressed, onLongPress, onDeleted }: ColorCellProps) {
  const texts = useAppLocalizations();
  // The hook returns a ref, which has to sit on the element that should react to the long press.
  const cell = useLongPress(onLongPress);
  // The box needs a number even for the system cell, so that one gets the default colour together
  // with `isSystem`.
  return (
    <div ref={cell} className={css.cell}>
      <ColorSchemeBox
        color={color ?? defaultColor}
        isSystem={color === null}
        label={color === null ? texts.system : colorText(color)}
        isSelected={isSelected}
        onPressed={onPressed}
      />
      {onDeleted && (
        <div className={css.delete}>
          <IconButton icon={deleteIcon} label={texts.delete} type="tonal" onPressed={onDeleted} />
        </div>
      )}
    </div>
  );
}

/** Square cells of at most 96 pixels, but never fewer than three in a row. */
function ColorGrid({ children }: { children: ReactNode }) {
  const grid = useRef<HTMLDivElement>(null);
  const [columns, setColumns] = useState(3);
  // A layout effect measures before the browser paints, so the initial three columns do not flash
  // on a wide page.
  useLayoutEffect(() => {
    // Rounding up keeps cells at or below 96 pixels: a width of 400 gives 4.17, so 5 columns of 80
    // pixels, ignoring gaps. A width of 200 would also give 3, and anything narrower stays at 3.
    const measure = () => setColumns(Math.max(3, Math.ceil(grid.current!.clientWidth / 96)));
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(grid.current!);
    // Stops measuring on unmount, when `grid.current` becomes null.
    return () => observer.disconnect();
  }, []);
  return (
    <div ref={grid} className={css.grid} style={{ gridTemplateColumns: `repeat(${columns}, 1fr)` }}>
      {children}
    </div>
  );
}
