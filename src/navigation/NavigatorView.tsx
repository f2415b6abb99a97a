/** Renders a navigator's stack over a home view, and provides the hooks that open routes on it. */
import {
  createContext,
  useCallback,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  useSyncExternalStore,
  type ReactNode,
} from 'react';
import { SameTheme, useThemeSource } from '../theme/Theme.tsx';
import { Navigator, Route, type BackGuard, type Layer, type RouteOptions } from './navigator.ts';
import { markNew, isSecondTap } from './second-tap.ts';
import { enter, leave, placePopup } from './transitions.ts';
import css from './NavigatorView.module.css';

const Place = createContext<{ navigator: Navigator; layer: Layer } | undefined>(undefined);

function usePlace() {
  const place = useContext(Place);
  if (!place) throw new Error('Must be used inside a NavigatorView');
  return place;
}

export const useNavigator = () => usePlace().navigator;

/** Returns the enclosing page, sheet, dialog or popup; undefined in the home view. */
export function useRoute(): Route | undefined {
  const { layer } = usePlace();
  return layer instanceof Route ? layer : undefined;
}

interface ShowOptions extends Omit<RouteOptions, 'theme'> {
  /** Covers the whole screen instead of only the nearest navigator's area. */
  isGlobal?: boolean;
}

/**
 * Returns a function that opens a route on the nearest navigator in the caller's theme and resolves with its result.
 */
export function useShow() {
  const nearest = useNavigator();
  const theme = useThemeSource();
  return useCallback(
    <T,>({ isGlobal, ...options }: ShowOptions) =>
      (isGlobal ? nearest.outermost : nearest).push<T>({ ...options, theme }),
    [nearest, theme],
  );
}

/** While active, going back first asks `guard` whether the enclosing page may close. The newest guard runs first. */
export function useBackGuard(guard: BackGuard, isActive = true) {
  const { layer } = usePlace();
  const latest = useRef(guard);
  useLayoutEffect(() => void (latest.current = guard));
  useLayoutEffect(() => {
    if (!isActive) return;
    const ask: BackGuard = () => latest.current();
    layer.guards.add(ask);
    return () => void layer.guards.delete(ask);
  }, [layer, isActive]);
}

interface NavigatorViewProps {
  /** Only the app's root view passes one (`rootNavigator`); nested views create their own. */
  navigator?: Navigator;
  children: ReactNode;
}

export function NavigatorView({ navigator: given, children }: NavigatorViewProps) {
  const around = useContext(Place);
  const [navigator] = useState(() => given ?? new Navigator(around));
  const routes = useSyncExternalStore(navigator.routes.listen, navigator.routes.get);
  const theme = useThemeSource();
  const isHomeOnTop = navigator.top === navigator.home;

  useEffect(() => {
    around?.layer.navigators.add(navigator);
    // Leave the routes open, so that a page that was only hidden comes back unchanged.
    return () => void around?.layer.navigators.delete(navigator);
  }, [around, navigator]);
  useEscape(navigator, !around);

  return (
    <div
      className={css.navigator}
      data-outermost={!around || undefined}
      data-in-sheet={navigator.isInSheet || undefined}
      onClickCapture={(event) => {
        if (around || !isSecondTap(event.nativeEvent as PointerEvent, navigator)) return;
        event.preventDefault();
        event.stopPropagation();
      }}
    >
      <div
        ref={isHomeOnTop ? markNew : null}
        className={css.home}
        data-aside={pushesAside(routes) || undefined}
        inert={!isHomeOnTop}
      >
        <PlaceOf layer={navigator.home} navigator={navigator}>
          {children}
        </PlaceOf>
      </div>
      {routes.map((route, index) => {
        const view = (
          <RouteView
            key={route.id}
            route={route}
            isOpen={route.isOpen}
            isTop={route === navigator.top}
            isAside={pushesAside(routes.slice(index + 1))}
          />
        );
        const own = route.options.theme;
        return own && own !== theme ? (
          <SameTheme key={route.id} source={own}>
            {view}
          </SameTheme>
        ) : (
          view
        );
      })}
    </div>
  );
}

/** Whether the next open route is a page that slides in, which shifts the layer beneath it. */
function pushesAside(above: readonly Route[]) {
  const next = above.find((route) => route.isOpen)?.options;
  return next?.surface === 'page' && !next.origin && !next.motion;
}

function PlaceOf({
  navigator,
  layer,
  children,
}: {
  navigator: Navigator;
  layer: Layer;
  children: ReactNode;
}) {
  const place = useMemo(() => ({ navigator, layer }), [navigator, layer]);
  return <Place value={place}>{children}</Place>;
}

function useEscape(navigator: Navigator, isActive: boolean) {
  useEffect(() => {
    if (!isActive) return;
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.repeat || event.isComposing || event.defaultPrevented) return;
      navigator.back();
    };
    addEventListener('keydown', onKeyDown);
    return () => removeEventListener('keydown', onKeyDown);
  }, [navigator, isActive]);
}

interface RouteViewProps {
  route: Route;
  isOpen: boolean;
  isTop: boolean;
  isAside: boolean;
}

function RouteView({ route, isOpen, isTop, isAside }: RouteViewProps) {
  const { surface: kind, content, isDismissible = true, maxWidth, isTall, isBare } = route.options;
  const surface = useRef<HTMLDivElement>(null);
  const backdrop = useRef<HTMLDivElement>(null);
  const isPage = kind === 'page';

  useFocus(surface, isOpen);
  usePopupPlace(route, surface);
  useLayoutEffect(() => {
    const shown = { route, surface: surface.current!, backdrop: backdrop.current! };
    if (isOpen) void enter(shown);
    else void leave(shown).then(() => route.navigator.remove(route));
  }, [route, isOpen]);

  return (
    <div
      ref={isTop ? markNew : null}
      className={css.layer}
      data-surface={kind}
      data-aside={isAside || undefined}
      inert={!isTop}
    >
      <div
        ref={backdrop}
        className={css.backdrop}
        onClick={() => !isPage && isDismissible && route.navigator.back()}
      />
      <div
        ref={surface}
        className={css.surface}
        data-tall={isTall || undefined}
        data-bare={isBare || undefined}
        style={maxWidth === undefined ? undefined : { maxWidth }}
        tabIndex={-1}
        // Not `aria-modal`: that would also hide the rail beside a sheet from screen readers.
        {...(!isPage && kind !== 'popup' && { role: 'dialog', 'aria-labelledby': route.id })}
      >
        <PlaceOf layer={route} navigator={route.navigator}>
          {content}
        </PlaceOf>
      </div>
    </div>
  );
}

/** Moves focus into the route when it opens, and restores it when the route closes. */
function useFocus(surface: { current: HTMLElement | null }, isOpen: boolean) {
  const [opener] = useState(() => document.activeElement);
  useLayoutEffect(() => {
    const inside = surface.current!.contains(document.activeElement);
    if (isOpen && !inside) surface.current!.focus({ preventScroll: true });
    const isFree = inside || document.activeElement === document.body;
    if (!isOpen && isFree && opener instanceof HTMLElement) opener.focus({ preventScroll: true });
  }, [surface, isOpen, opener]);
}

/** Keeps a popup next to its control, even when the layout changes. */
function usePopupPlace(route: Route, surface: { current: HTMLElement | null }) {
  const { surface: kind, origin } = route.options;
  useLayoutEffect(() => {
    if (kind !== 'popup' || !origin) return;
    const popup = surface.current!;
    const layer = popup.parentElement!;
    const place = () => {
      const area = layer.getBoundingClientRect();
      const control = origin.getBoundingClientRect();
      control.x -= area.x;
      control.y -= area.y;
      const size = { width: popup.offsetWidth, height: popup.offsetHeight };
      const { left, top } = placePopup(control, size, area);
      Object.assign(popup.style, { left: `${left}px`, top: `${top}px` });
    };
    place();
    const observer = new ResizeObserver(place);
    observer.observe(layer);
    observer.observe(popup);
    return () => observer.disconnect();
  }, [kind, origin, surface]);
}
