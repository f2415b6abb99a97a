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
    // Browsers skip history entries added without user interaction.
    if (!navigator.userActivation.hasBeenActive) return;
    while (entry < entries) history.pushState({ entry: ++entry }, '');
  };
  const moved = () => {
    // Firefox skips all entries on which nothing was clicked, so one press leads to the first.
    const presses = currentEntry() === 0 ? 1 : entry - currentEntry();
    entry = currentEntry();
    // Last resort: going forward is asynchronous, and a press during that time is lost.
    if (entry <= fewEntries) history.go(entries - entry);
    for (let press = 0; press < presses; press++) back();
  };
  const ended = new AbortController();
  const { signal } = ended;
  refill();
  addEventListener('popstate', moved, { signal });
  // Refill on a click, not right after a press. Keyboard users get their entries with the first key, unless it is Alt+Left.
  const fillOnce = ({ altKey }: KeyboardEvent) => {
    if (entry === 0 && !altKey) refill();
  };
  addEventListener('click', refill, { signal, capture: true });
  addEventListener('keydown', fillOnce, { signal, capture: true });
  return () => ended.abort();
}
