import { bridge } from '../../bridge/client.ts';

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

/** Notifies when the host is back after the connection was lost. It may have restarted. Returns the unsubscribe function. */
export function onReconnect(listener: () => void): () => void {
  let wasLost = false;
  return bridge.onState((state) => {
    if (state === 'connected' && wasLost) listener();
    wasLost = state === 'connecting';
  });
}
