/** Overflow menu: a button that opens a popup menu, with one level of sub-menus. */
import backIcon from '@material-design-icons/svg/filled/arrow_back.svg?raw';
import moreIcon from '@material-design-icons/svg/filled/more_vert.svg?raw';
import { useLayoutEffect, useRef, useState, type KeyboardEvent } from 'react';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { useRoute, useShow } from '../../navigation/NavigatorView.tsx';
import { markNew } from '../../navigation/second-tap.ts';
import { animate } from '../../theme/motion.ts';
import { Icon } from '../Icon.tsx';
import { IconButton } from './Button.tsx';
import css from './CommonPopupMenu.module.css';

export interface PopupMenuItemData {
  /**
   * Also the React key of the row, so labels must be unique within one list.
   */
  label: string;
  icon?: string;
  /** Runs after the menu has closed. A row with neither this nor `subItems` is disabled. */
  onPressed?: (() => void) | undefined;
  isDanger?: boolean;
  /** Sub-menu that replaces the current rows. */
  subItems?: readonly PopupMenuItemData[];
}

interface CommonPopupMenuProps {
  items: readonly PopupMenuItemData[];
  icon?: string;
  label?: string;
  isCompact?: boolean;
}

export function CommonPopupMenu({ items, icon = moreIcon, label, isCompact = false }: CommonPopupMenuProps) {
  const texts = useAppLocalizations();
  const show = useShow();
  const [isOpen, setIsOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const open = async () => {
    setIsOpen(true);
    // A pressed row closes the route with its own item, which arrives here as the result. Without
    // a result no action runs.
    const chosen = await show<PopupMenuItemData>({
      surface: 'popup',
      origin: button.current,
      isGlobal: true,
      content: <Menu items={items} label={label ?? texts.showMenu} />,
    });
    setIsOpen(false);
    chosen?.onPressed?.();
  };
  return (
    <IconButton
      ref={button}
      icon={icon}
      label={label ?? texts.showMenu}
      isCompact={isCompact}
      aria-haspopup="menu"
      aria-expanded={isOpen}
      onPressed={() => void open()}
    />
  );
}

function Menu({ items, label }: { items: readonly PopupMenuItemData[]; label: string }) {
  // Stays set after going back, so the sub-menu's rows remain mounted but inert. `isSub` alone
  // decides which of the two lists is active.
  const [parent, setParent] = useState<PopupMenuItemData>();
  const [isSub, setIsSub] = useState(false);
  const menu = useAnimatedSize(isSub);
  return (
    <div ref={menu} className={css.menu} data-sub={isSub || undefined}>
      <Rows
        items={items}
        label={label}
        isShown={!isSub}
        onOpened={(item) => {
          // Both updates end up in one render, so the rows of a sub-menu opened for the first time
          // mount as shown and take the focus.
          setParent(item);
          setIsSub(true);
        }}
      />
      {parent && (
        <Rows items={parent.subItems!} label={parent.label} isShown={isSub} onBack={() => setIsSub(false)} />
      )}
    </div>
  );
}

/** Animates the element's size whenever `state` changes, to match the sliding rows. */
function useAnimatedSize(state: unknown) {
  const element = useRef<HTMLDivElement>(null);
  const size = useRef<{ width: string; height: string }>(undefined);
  useLayoutEffect(() => {
    // A layout effect runs after the DOM has changed but before the browser paints, so the new
    // size is measured before it can be seen.
    const { offsetWidth, offsetHeight } = element.current!;
    const now = { width: `${offsetWidth}px`, height: `${offsetHeight}px` };
    // On mount there is no earlier size, so the first run only records one. Later runs animate
    // from the size recorded at the previous change.
    if (size.current) void animate(element.current!, [size.current, now], { duration: 250 });
    size.current = now;
  }, [state]);
  return element;
}

interface RowsProps {
  items: readonly PopupMenuItemData[];
  label: string;
  isShown: boolean;
  /**
   * Passed to the top list only, which is why sub-menus go just one level deep.
   */
  onOpened?: (item: PopupMenuItemData) => void;
  onBack?: () => void;
}

function Rows({ items, label, isShown, onOpened, onBack }: RowsProps) {
  const route = useRoute();
  const rows = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    // The hidden list must not take the focus. When it is shown again, the effect reruns and
    // focuses its first enabled row; in a sub-menu that is the back button.
    if (!isShown) return;
    markNew(rows.current);
    rows.current!.querySelector<HTMLElement>('[role=menuitem]:enabled')?.focus();
  }, [isShown]);
  return (
    <div
      ref={rows}
      className={css.rows}
      role="menu"
      aria-label={label}
      inert={!isShown}
      onKeyDown={moveFocus}
    >
      {onBack && (
        <button type="button" role="menuitem" className={css.back} onClick={onBack}>
          <Icon svg={backIcon} size={18} />
          {label}
        </button>
      )}
      {items.map((item) => (
        <button
          key={item.label}
          type="button"
          role="menuitem"
          className={css.row}
          data-danger={item.isDanger || undefined}
          aria-haspopup={item.subItems?.length ? 'menu' : undefined}
          disabled={!item.onPressed && !item.subItems?.length}
          onClick={() => (item.subItems?.length ? onOpened?.(item) : route?.close(item))}
        >
          {item.icon && <Icon svg={item.icon} size={19} />}
          {item.label}
        </button>
      ))}
    </div>
  );
}

function moveFocus(event: KeyboardEvent<HTMLElement>) {
  // Disabled rows are skipped, while the back button counts as a row. The list is read anew on
  // each key press, so it needs no upkeep when the items change.
  const rows = [...event.currentTarget.querySelectorAll<HTMLElement>('[role=menuitem]:enabled')];
  // This is -1 when no enabled row has the focus, so ArrowDown then goes to the first row.
  const at = rows.indexOf(document.activeElement as HTMLElement);
  const next = { ArrowDown: at + 1, ArrowUp: at - 1, Home: 0, End: -1 }[event.key];
  // Other keys keep their normal behaviour, such as Enter pressing the focused row.
  if (next === undefined) return;
  event.preventDefault();
  // The remainder wraps at the end and `at` counts negative indexes from the back. With 4 rows,
  // ArrowDown on the last gives 4 % 4 = 0, the first row; ArrowUp on the first gives -1, the last
  // row. With no enabled rows nothing is focused.
  rows.at(next % rows.length)?.focus();
}
