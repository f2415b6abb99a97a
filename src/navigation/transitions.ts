/** Enter and exit transitions of pages, sheets, dialogs and popups, and popup placement. */
import { animate, curves } from '../theme/motion.ts';
import type { Motion } from './motion.ts';
import type { Route, Surface } from './navigator.ts';

interface Shown {
  route: Route;
  surface: HTMLElement;
  /** Dims the layers below; for a page, it is the background. */
  backdrop: HTMLElement;
}

/** Up to this width, sheets open from the bottom and pages slide in. */
export const isMobileView = () => innerWidth <= 600;

const appear = { opacity: [0, 1] };
/** No start value, so that a route closed while still opening fades from its current opacity. */
const disappear = { opacity: 0 };

const entering: Record<Surface, Motion> = {
  page: {
    duration: 300,
    easing: curves.standard,
    surface: { opacity: [0, 0, 1], translate: ['30px', '21px', '0'], offset: [0, 0.3, 1] },
    backdrop: { opacity: [0, 1, 1], offset: [0, 0.3, 1] },
  },
  bottomSheet: {
    duration: 250,
    easing: curves.decelerate,
    surface: { translate: ['0 100%', '0 0'] },
    backdrop: appear,
  },
  sideSheet: {
    duration: 300,
    easing: curves.emphasized,
    surface: { translate: ['100%', '0'] },
    backdrop: appear,
  },
  dialog: {
    duration: 150,
    easing: curves.decelerate,
    surface: { opacity: [0, 1, 1], scale: [0.8, 0.86, 1], offset: [0, 0.3, 1] },
    backdrop: appear,
  },
  popup: {
    duration: 250,
    easing: curves.easeOutBack,
    surface: { opacity: [0, 1], scale: [0, 1], translate: ['0 -2%', '0 0'] },
    backdrop: appear,
  },
};

const leaving: Record<Surface, Motion> = {
  page: {
    duration: 250,
    easing: curves.standard,
    surface: { opacity: [1, 0, 0], translate: ['0', '9px', '30px'], offset: [0, 0.3, 1] },
    backdrop: { opacity: [1, 1, 0], offset: [0, 0.3, 1] },
  },
  bottomSheet: {
    duration: 200,
    easing: curves.standard,
    surface: { translate: '0 100%' },
    backdrop: disappear,
  },
  sideSheet: { duration: 200, easing: curves.standard, surface: { translate: '100%' }, backdrop: disappear },
  dialog: { duration: 75, easing: 'linear', surface: disappear, backdrop: disappear },
  popup: { duration: 120, easing: 'linear', surface: disappear, backdrop: disappear },
};

/** Pages inside a sheet slide in from its edge while the previous page fades out. */
const slideIn: Motion = {
  duration: 400,
  easing: curves.decelerate,
  surface: { ...appear, translate: ['100%', '0'] },
  backdrop: appear,
};
const slideOut: Motion = { ...slideIn, surface: { ...disappear, translate: '100%' }, backdrop: disappear };

const fade = { duration: 200, easing: 'linear', surface: appear, backdrop: appear };
const fadeAway = { duration: 150, easing: 'linear', surface: disappear, backdrop: disappear };

export function enter(shown: Shown): Promise<unknown> {
  return run(shown, motionOf(shown, true), 'backwards');
}

export function leave(shown: Shown): Promise<unknown> {
  return run(shown, motionOf(shown, false), 'forwards');
}

function motionOf({ route, backdrop }: Shown, isOpening: boolean): Motion {
  const { surface, origin, motion } = route.options;
  if (motion) return isOpening ? motion.enter : motion.leave;
  const usual = (isOpening ? entering : leaving)[surface];
  if (surface !== 'page') return usual;
  if (route.navigator.isInSheet) return isOpening ? slideIn : slideOut;
  if (!isMobileView()) return isOpening ? fade : fadeAway;
  const row = rectangleOf(origin);
  // Measure the backdrop, because the page itself may still be animating.
  return row ? transform(backdrop.getBoundingClientRect(), row, isOpening) : usual;
}

const run = (shown: Shown, { surface, backdrop, ...timing }: Motion, fill: FillMode) =>
  Promise.all([
    animate(shown.surface, surface, { ...timing, fill }),
    animate(shown.backdrop, backdrop, { ...timing, fill }),
  ]);

/** Returns the element's bounds, or undefined if it is no longer rendered. */
function rectangleOf(element: Element | null | undefined) {
  const rectangle = element?.getBoundingClientRect();
  return rectangle && rectangle.width > 0 ? rectangle : undefined;
}

/** The page is clipped to the row that was tapped; the clip grows to the whole area, or shrinks back to the row. */
function transform(area: DOMRect, row: DOMRect, isOpening: boolean): Motion {
  const small = {
    clipPath: `inset(0 ${area.width - row.width}px ${area.height - row.height}px 0)`,
    translate: `${row.left - area.left}px ${row.top - area.top}px`,
  };
  const large = { clipPath: 'inset(0 0 0 0)', translate: '0 0' };
  const [from, to] = isOpening ? [small, large] : [large, small];
  const [before, after] = isOpening ? [0, 1] : [1, 0];
  return {
    duration: 300,
    easing: 'linear',
    surface: [
      { offset: 0, opacity: before, easing: curves.standard, ...from },
      { offset: 0.2, opacity: before },
      { offset: 0.4, opacity: after },
      { offset: 1, opacity: after, ...to },
    ],
    backdrop: { opacity: [0, 0] },
  };
}

interface Size {
  width: number;
  height: number;
}

/** Aligns the popup's top right corner with its control and clamps it to the area. Returns its left and top. */
export function placePopup(control: DOMRect, popup: Size, area: Size) {
  const within = (at: number, free: number) => Math.max(0, Math.min(at, free - 16));
  return {
    left: within(control.right - popup.width, area.width - popup.width),
    top: within(control.top - 8, area.height - popup.height),
  };
}
