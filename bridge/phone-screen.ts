/** What the phone itself would show around the app, drawn over the page. */

/** Answers the channel calls that need a screen; nothing for all others, which go to the host. */
export function answerOnScreen(_channel: string, _method: string, _argument: unknown): unknown {
  return null;
}
