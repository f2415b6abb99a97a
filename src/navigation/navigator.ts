/** The stack of pages, sheets, dialogs and popups over a home view. Knows nothing of how they are drawn. */
import type { ReactNode } from 'react';
import { Watched } from '../common/watched.ts';
import type { ThemeSettings } from '../theme/Theme.tsx';
import type { RouteMotion } from './transitions.ts';

export type Surface = 'page' | 'bottomSheet' | 'sideSheet' | 'dialog' | 'popup';

export interface RouteOptions {
  surface: Surface;
  content: ReactNode;
  /** On a phone a page grows out of this element; a popup stands beside it. */
  origin?: Element | null | undefined;
  /** False when a tap beside a sheet, dialog or popup must not close it. */
  isDismissible?: boolean | undefined;
  /** The colours it is shown in, when they are not those of the navigator. */
  theme?: Watched<ThemeSettings> | undefined;
  /** Side sheets are at most 360 wide. */
  maxWidth?: number | undefined;
  /** A bottom sheet that may take the whole height, not only 9/16 of it. */
  isTall?: boolean | undefined;
  /** The content draws its own background and corners. */
  isBare?: boolean | undefined;
  /** Replaces the usual transition of the surface. */
  motion?: RouteMotion | undefined;
}

/** May the page close? It can ask the user first. */
export type BackGuard = () => boolean | Promise<boolean>;

/** What can be on top: the home view or a route. Back first asks what stands inside it. */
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
    private readonly answer: (value: T | undefined) => void,
  ) {
    super();
  }

  /** Closes it without asking its guards. The caller of `push` gets the value. */
  readonly close = (value?: T) => {
    if (!this.isOpen) return;
    this.isOpen = false;
    this.navigator.refresh();
    this.answer(value);
  };
}

export class Navigator {
  readonly home = new Layer();
  /** From bottom to top. A closed route stays until `remove`, so that it can leave with an animation. */
  readonly routes = new Watched<readonly Route[]>([]);
  /** The layer whose guards are asking the user. */
  #asking: Layer | null = null;

  /** Where it stands, when it is part of another navigator's page or sheet. */
  constructor(readonly around?: { navigator: Navigator; layer: Layer }) {}

  /** Resolves with the value that the route is closed with, or with undefined when it was dismissed. */
  push<T>(options: RouteOptions): Promise<T | undefined> {
    return new Promise((answer) => {
      const route = new Route<T>(this, options, answer) as Route;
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

  /** Whether it holds the pages of a sheet. */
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

  /** Leaves those open that only their own buttons may close. */
  closeDismissible() {
    for (const route of this.routes.get().toReversed())
      if (route.options.isDismissible !== false) route.close();
  }

  /** One step back, for whatever is innermost and on top. False when nothing was open. */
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

/** The one that fills the screen. */
export const rootNavigator = new Navigator();
