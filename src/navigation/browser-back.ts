/** Routes the browser's back button to the app's back action. */

/** Number of spare history entries. Browser back cannot be prevented, so each press uses one up. */
const entries = 10;
/** With so few left, a quick series of presses could leave the app. */
const fewEntries = 3;

const currentEntry = () => (history.state as { entry?: number } | null)?.entry ?? 0;

/** Returns the unsubscribe function. */
export function listenForBrowserBack(back: () => void): () => void {
  let entry = currentEntry();
  const refill = () => {
    while (entry < entries) history.pushState({ entry: ++entry }, '');
  };
  const moved = () => {
    const presses = entry - currentEntry();
    entry = currentEntry();
    // Last resort: going forward is asynchronous, and a press during that time is lost.
    if (entry <= fewEntries) history.go(entries - entry);
    for (let press = 0; press < presses; press++) back();
  };
  const ended = new AbortController();
  const { signal } = ended;
  refill();
  addEventListener('popstate', moved, { signal });
  // Refill on a click, not right after a press: browsers skip history entries added without user interaction.
  addEventListener('click', refill, { signal, capture: true });
  return () => ended.abort();
}
