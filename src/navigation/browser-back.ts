/** Turns the browser's back button into the one back action of the app. */

/** History entries that the app stands on. A browser cannot be stopped from going back, so each press uses one up. */
const entries = 10;
/** With so few left, a quick series of presses could leave the app. */
const fewEntries = 3;

const currentEntry = () => (history.state as { entry?: number } | null)?.entry ?? 0;

/** Answers the function that ends it. */
export function listenForBrowserBack(back: () => void): () => void {
  let entry = currentEntry();
  const refill = () => {
    while (entry < entries) history.pushState({ entry: ++entry }, '');
  };
  const moved = () => {
    const presses = entry - currentEntry();
    entry = currentEntry();
    // Only as a last resort: going forward takes a while, and a press in that time is lost.
    if (entry <= fewEntries) history.go(entries - entry);
    for (let press = 0; press < presses; press++) back();
  };
  const ended = new AbortController();
  const { signal } = ended;
  refill();
  addEventListener('popstate', moved, { signal });
  // Not at once after a press: browsers skip the entries of a page that adds one without having been tapped.
  addEventListener('click', refill, { signal, capture: true });
  return () => ended.abort();
}
