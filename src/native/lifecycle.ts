/** Notifies when the app comes to the foreground or leaves it. Returns the unsubscribe function. */
export function onVisibilityChange(listener: (isVisible: boolean) => void): () => void {
  // Workers and Node have no page that could be hidden.
  if (typeof document === 'undefined') return () => {};
  const notify = () => listener(document.visibilityState !== 'hidden');
  document.addEventListener('visibilitychange', notify);
  return () => document.removeEventListener('visibilitychange', notify);
}

/** Notifies when the app comes back to the foreground. Returns the unsubscribe function. */
export const onResume = (listener: () => void): (() => void) =>
  onVisibilityChange((isVisible) => {
    if (isVisible) listener();
  });
