/** The floating button that starts and stops the proxy and shows its uptime. */
import { useAtomValue } from 'jotai';
import { useState } from 'react';
import { setupActionProvider } from '../../actions/setup-action.ts';
import { derived } from '../../common/atoms.ts';
import { getTimeText } from '../../common/display-text.ts';
import { debouncer } from '../../common/timing.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { profilesProvider } from '../../providers/database/profiles.ts';
import { isStartProvider, runTimeProvider, suspendProvider } from '../../providers/running.ts';
import { FloatingButton } from '../../widgets/control/CommonFloatingActionButton.tsx';
import css from './StartButton.module.css';

/**
 * Reduced to a boolean, so that edits to existing profiles do not render the button again.
 */
const hasProfileProvider = derived((get) => get(profilesProvider).length > 0);

/** Without a profile there is nothing to start. */
export function StartButton() {
  return useAtomValue(hasProfileProvider) ? <Toggle /> : null;
}

function Toggle() {
  const isStarted = useAtomValue(isStartProvider);
  const setup = useAtomValue(setupActionProvider);
  const texts = useAppLocalizations();
  // The state requested by the last tap, shown until the debounced call runs. Null means: show the actual state.
  const [requested, setRequested] = useState<boolean | null>(null);
  // Kept in state so that all renders share one debouncer. A new one for each render could not
  // cancel the call scheduled by an earlier tap.
  const [afterTaps] = useState(() => debouncer(300));
  const isOn = requested ?? isStarted;
  // Each tap flips what is shown, not what is running. Three quick taps on a stopped proxy request
  // true, false, true, and only the last callback runs, calling `updateStatus(true)` once. The
  // request is cleared before that call, so if the start fails, the button falls back to the
  // actual state.
  const toggle = () => {
    setRequested(!isOn);
    afterTaps.call(() => {
      setRequested(null);
      return setup.updateStatus(!isOn);
    });
  };
  // Both looks draw each path with the same commands and four points, as interpolating between
  // them requires. That is why the tip at 19 12 is listed twice.
  return (
    <FloatingButton className={css.button} data-on={isOn || undefined} onClick={toggle}>
      <svg className={css.icon} viewBox="0 0 24 24" role="img" aria-label={isOn ? texts.stop : texts.start}>
        <path d={isOn ? 'M6 5L10 5L10 19L6 19Z' : 'M8 5L13.6 8.6L13.6 15.4L8 19Z'} />
        <path d={isOn ? 'M14 5L18 5L18 19L14 19Z' : 'M13.5 8.5L19 12L19 12L13.5 15.5Z'} />
      </svg>
      <span className={css.label} aria-hidden={!isOn}>
        <RunTime />
      </span>
    </FloatingButton>
  );
}

/**
 * A component of its own, so that a change of the uptime renders only this text and not the whole
 * button.
 */
function RunTime() {
  const runTime = useAtomValue(runTimeProvider);
  const isSuspended = useAtomValue(suspendProvider);
  const texts = useAppLocalizations();
  return isSuspended ? (
    <span className={css.suspended}>{texts.suspended}</span>
  ) : (
    <span className={css.time}>{getTimeText(runTime)}</span>
  );
}
