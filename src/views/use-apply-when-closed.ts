import { useAtomValue } from 'jotai';
import { useEffect } from 'react';
import { setupActionProvider } from '../actions/setup-action.ts';

/** Applies the profile when the page closes. Not on every edit, because a half-finished one may be invalid. */
export function useApplyWhenClosed(): void {
  const setup = useAtomValue(setupActionProvider);
  useEffect(() => () => setup.applyProfileDebounce(), [setup]);
}
