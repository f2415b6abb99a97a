/**
 * People often tap twice. When the first tap opens or closes a layer, the second lands on whatever has appeared under the
 * finger, which nobody has looked at yet.
 */

/** In milliseconds. A page takes up to 400 to appear, and is then recognised. */
const recognitionTime = 700;
/** In pixels, between two taps of the same finger. */
const fingerWidth = 24;

interface Tap {
  event: PointerEvent;
  layer: Element | null;
  isOutside: boolean;
  /** The name of the icon button that was tapped; null elsewhere. */
  button: string | null;
}

/** Takes selectors. Returns whether a click is such a second tap, and must be ignored. */
export function secondTapFilter(layers: string, backdrop: string): (event: PointerEvent) => boolean {
  let first: Tap | null = null;
  return (event) => {
    const target = event.target as Element;
    const button = target.closest('button')?.getAttribute('aria-label') ?? null;
    const tap = { event, layer: target.closest(layers), isOutside: target.matches(backdrop), button };
    if (first && first.layer !== tap.layer && isRepeated(first, event)) {
      // "Back" twice goes back twice.
      if (button === null || button !== first.button) return true;
    }
    first = tap;
    return false;
  };
}

function isRepeated({ event: first, isOutside }: Tap, second: PointerEvent): boolean {
  if (second.timeStamp - first.timeStamp >= recognitionTime) return false;
  if (second.detail > 1) return true;
  // A tap outside a menu closes it over a control that was visible all along. People then tap that control again.
  if (isOutside) return false;
  // Tools that control a mouse are as fast as two taps.
  if (second.pointerType !== 'touch') return false;
  return Math.hypot(second.clientX - first.clientX, second.clientY - first.clientY) < fingerWidth;
}
