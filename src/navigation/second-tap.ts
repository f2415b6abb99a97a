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
  /** The name of the icon button that was tapped; null elsewhere. */
  button: string | null;
}

/** `selector` matches the layers. Returns whether a click is such a second tap, and must be ignored. */
export function secondTapFilter(selector: string): (event: PointerEvent) => boolean {
  let first: Tap | null = null;
  return (event) => {
    const target = event.target as Element;
    const button = target.closest('button')?.getAttribute('aria-label') ?? null;
    const tap = { event, layer: target.closest(selector), button };
    if (first && first.layer !== tap.layer && isRepeated(first.event, event)) {
      // "Back" twice goes back twice.
      if (button === null || button !== first.button) return true;
    }
    first = tap;
    return false;
  };
}

/** The time counts for touches only: tools that control a mouse are that fast. */
function isRepeated(first: PointerEvent, second: PointerEvent): boolean {
  if (second.detail > 1) return true;
  const distance = Math.hypot(second.clientX - first.clientX, second.clientY - first.clientY);
  const time = second.timeStamp - first.timeStamp;
  return second.pointerType === 'touch' && distance < fingerWidth && time < recognitionTime;
}
