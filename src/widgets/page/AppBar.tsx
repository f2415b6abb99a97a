/** Title bar of a page (back button, title, actions), and the search bar that can replace it. */
import backIcon from '@material-design-icons/svg/filled/arrow_back.svg?raw';
import closeIcon from '@material-design-icons/svg/filled/close.svg?raw';
import type { ReactNode } from 'react';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { useNavigator, useRoute } from '../../navigation/NavigatorView.tsx';
import { markNew } from '../../navigation/second-tap.ts';
import { IconButton } from '../control/Button.tsx';
import { useHeadingId } from './sheets.tsx';
import css from './AppBar.module.css';

interface AppBarProps {
  /**
   * May be missing, as when `Bar` is replaced by a caller's own content; the heading is then
   * empty.
   */
  title?: string | undefined;
  /** Replaces the back button, which is shown everywhere but in the home view. */
  leading?: ReactNode;
  actions?: ReactNode;
  isCentered?: boolean;
}

/**
 * An omitted `leading` gives the default back button, provided there is a route to go back from.
 * Null is a deliberate "nothing here" and suppresses the button, so the two values must not be
 * merged.
 */
export function AppBar({ title, leading, actions, isCentered }: AppBarProps) {
  const route = useRoute();
  return (
    <header className={css.bar} data-centered={isCentered || undefined}>
      {leading === undefined ? route && <BackButton /> : leading}
      <h1 id={useHeadingId()} className={css.title}>
        {title}
      </h1>
      <div className={css.actions}>{actions}</div>
    </header>
  );
}

/** Goes back one step, like the device's back button. */
export function BackButton({ onPressed }: { onPressed?: (() => void) | undefined }) {
  // An undefined `onPressed` falls back to the navigator, so callers can pass on an optional
  // handler unchecked, as the sheet's bar does with `onBack`.
  const texts = useAppLocalizations();
  const navigator = useNavigator();
  return (
    <IconButton
      data-back
      icon={backIcon}
      label={texts.back}
      onPressed={onPressed ?? (() => void navigator.back())}
    />
  );
}

interface SearchBarProps {
  text: string;
  /**
   * Receives the whole text after each edit, not the difference.
   */
  onChanged: (text: string) => void;
  /**
   * Called by the close icon. The owner decides what clearing means; `CommonScaffold` empties the
   * field first and ends the search on the next press.
   */
  onClear: () => void;
  onExit: () => void;
}

/**
 * The field is controlled: it shows `text`, so an edit is lost unless the owner stores what
 * `onChanged` reports. The back button is given `onExit`, so that it leaves the search and not the
 * page.
 */
export function SearchBar({ text, onChanged, onClear, onExit }: SearchBarProps) {
  const texts = useAppLocalizations();
  return (
    <search ref={markNew} className={css.bar} data-search>
      <BackButton onPressed={onExit} />
      <input
        className={css.title}
        type="text"
        inputMode="search"
        enterKeyHint="search"
        autoFocus
        aria-label={texts.search}
        placeholder={texts.search}
        value={text}
        onChange={(event) => onChanged(event.currentTarget.value)}
      />
      <div className={css.actions}>
        <IconButton icon={closeIcon} label={texts.close} onPressed={onClear} />
      </div>
    </search>
  );
}
