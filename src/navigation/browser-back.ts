/**
 * Turns the browser's back button into the one back action of the app. Answers the function that ends it.
 *
 * A browser cannot be stopped from going back, so the app stands on a second history entry of its own and returns to it
 * each time. (Adding a new entry instead would let browsers skip the old one, as the user did not ask for it.)
 */
export function listenForBrowserBack(back: () => void): () => void {
  const isHome = () => (history.state as { isHome?: boolean } | null)?.isHome === true;
  const heard = () => {
    if (isHome()) return;
    history.forward();
    back();
  };
  if (!isHome()) history.pushState({ isHome: true }, '');
  addEventListener('popstate', heard);
  return () => removeEventListener('popstate', heard);
}
