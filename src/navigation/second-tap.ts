/**
 * People often tap twice. When the first tap puts something new under the finger, the second was meant for what was there
 * before. It counts once the new controls can have been recognised.
 */
import type { Navigator } from './navigator.ts';

/** In milliseconds. A page takes up to 400 to appear. */
const recognitionTime = 650;
/** In pixels, between two taps of the same finger. */
const fingerWidth = 24;

const arrivals = new WeakMap<Element, number>();

/** For the `ref` of an area whose controls appear where others were. Pass it only while the area is in reach. */
export function markNew(area: Element | null) {
  if (area) arrivals.set(area, performance.now());
}

/** Takes each click on the screen. Returns whether it is such a second tap, and must be ignored. */
export function isSecondTap(tap: PointerEvent, navigator: Navigator): boolean {
  // Keys and assistive technology choose their target, wherever the finger was.
  if (!tap.pointerType) return false;
  const target = tap.target as Element;
  const first = navigator.lastTap;
  if (first && isSamePlace(first, tap) && hitsNewArea(first, tap)) {
    // "Back" twice goes back twice, also where the bar beneath has another button. Like the device's own button,
    // the second asks before it drops changes.
    if ((first.target as Element).closest('[data-back]') && target.closest('header, search'))
      navigator.back();
    return true;
  }
  // What a menu leaves uncovered was visible all along, so a tap outside the menu puts nothing new there.
  navigator.lastTap = target.matches('[data-surface=popup] > *') ? undefined : tap;
  return false;
}

/** Tools that control a mouse are as fast as two taps, but they never double-click by chance. */
const isSamePlace = (first: PointerEvent, second: PointerEvent) =>
  second.pointerType === 'mouse'
    ? second.detail > 1
    : Math.hypot(second.clientX - first.clientX, second.clientY - first.clientY) < fingerWidth;

function hitsNewArea(first: PointerEvent, { target, timeStamp }: PointerEvent): boolean {
  let area = target as Element | null;
  for (; area && !area.contains(first.target as Element); area = area.parentElement)
    if (timeStamp < arrivals.get(area)! + recognitionTime) return true;
  return false;
}
