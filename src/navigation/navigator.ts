/** The stack of pages, sheets, dialogs and popups over a home view. Independent of rendering. */
import type { ReactNode } from 'react';
import { Watched } from '../common/watched.ts';
import type { ThemeSettings } from '../theme/Theme.tsx';
import type { RouteMotion } from './motion.ts';

export type Surface = 'page' | 'bottomSheet' | 'sideSheet' | 'dialog' | 'popup';

export interface RouteOptions {
  surface: Surface;
  content: ReactNode;
  /** The element that a page expands from on narrow screens, or that a popup is anchored to. */
  origin?: Element | null | undefined;
  /** If false, tapping outside a sheet, dialog or popup does not close it. */
  isDismissible?: boolean | undefined;
  /** The route's theme, if it differs from the navigator's. */
  theme?: Watched<ThemeSettings> | undefined;
  /** Overrides the surface's maximum width (360 for a side sheet). */
  maxWidth?: number | undefined;
  /** Lets a bottom sheet take the full height instead of 9/16 of it. */
  isTall?: boolean | undefined;
  /** The content draws its own background and corners. */
  isBare?: boolean | undefined;
  /** Replaces the usual transition of the surface. */
  motion?: RouteMotion | undefined;
}

/** Returns whether the page may close. It may ask the user first. */
export type BackGuard = () => boolean | Promise<boolean>;

/** The home view or a route. Going back consults its nested navigators and its guards first. */
export class Layer {
  readonly guards = new Set<BackGuard>();
  readonly navigators = new Set<Navigator>();
}

export class Route<T = unknown> extends Layer {
  readonly id = `route-${crypto.randomUUID()}`;
  isOpen = true;

  constructor(
    readonly navigator: Navigator,
    readonly options: RouteOptions,
    private readonly resolve: (value: T | undefined) => void,
  ) {
    super();
  }

  /** Closes the route without running its guards. The promise from `push` resolves with `value`. */
  readonly close = (value?: T) => {
    if (!this.isOpen) return;
    this.isOpen = false;
    this.navigator.refresh();
    this.resolve(value);
  };
}

export class Navigator {
  readonly home = new Layer();
  /** From bottom to top. A closed route stays until `remove`, so that its exit animation can play. */
  readonly routes = new Watched<readonly Route[]>([]);
  /** The last tap on the screen. Only the outermost navigator has it. */
  lastTap: PointerEvent | undefined;
  /** The layer whose guards are pending. */
  #asking: Layer | null = null;

  /** `around` is the parent, if this navigator is nested in another navigator's page or sheet. */
  constructor(readonly around?: { navigator: Navigator; layer: Layer }) {}

  /** Resolves with the value that the route is closed with, or with undefined when it was dismissed. */
  push<T>(options: RouteOptions): Promise<T | undefined> {
    return new Promise((resolve) => {
      const route = new Route<T>(this, options, resolve) as Route;
      this.routes.set([...this.routes.get(), route]);
    });
  }

  /** The open route on top, or the home view. */
  get top(): Layer {
    return this.routes.get().findLast((route) => route.isOpen) ?? this.home;
  }

  /** The navigator that fills the screen; this one if it is not nested. */
  get outermost(): Navigator {
    return this.around?.navigator.outermost ?? this;
  }

  /** Whether this navigator holds the pages of a sheet. */
  get isInSheet(): boolean {
    const layer = this.around?.layer;
    return layer instanceof Route && ['bottomSheet', 'sideSheet'].includes(layer.options.surface);
  }

  refresh() {
    this.routes.set([...this.routes.get()]);
  }

  remove(route: Route) {
    this.routes.set(this.routes.get().filter((other) => other !== route));
  }

  closeAll() {
    for (const route of this.routes.get().toReversed()) route.close();
  }

  /** Closes all routes except those with `isDismissible: false`. */
  closeDismissible() {
    for (const route of this.routes.get().toReversed())
      if (route.options.isDismissible !== false) route.close();
  }

  /** Goes back one step in the innermost top layer. Returns false if nothing was open. */
  back(): boolean {
    const layer = this.top;
    if (this.#asking === layer) return true;
    if ([...layer.navigators].toReversed().some((inner) => inner.back())) return true;
    return this.#leave(layer);
  }

  #leave(layer: Layer): boolean {
    if (layer.guards.size > 0) {
      void this.#ask(layer);
      return true;
    }
    if (layer instanceof Route) layer.close();
    return layer instanceof Route;
  }

  async #ask(layer: Layer) {
    this.#asking = layer;
    try {
      for (const guard of [...layer.guards].toReversed()) if (!(await guard())) return;
    } finally {
      this.#asking = null;
    }
    if (layer instanceof Route) layer.close();
    else if (this.around) this.around.navigator.#leave(this.around.layer);
  }
}

/** The navigator that fills the screen. */
export const rootNavigator = new Navigator();
