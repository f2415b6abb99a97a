/** Shows a navigator's stack over a home view, and opens things on it. */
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
import { enter, leave, placePopup } from './transitions.ts';
import css from './NavigatorView.module.css';

const Place = createContext<{ navigator: Navigator; layer: Layer } | undefined>(undefined);

function usePlace() {
  const place = useContext(Place);
  if (!place) throw new Error('Only inside a NavigatorView');
  return place;
}

export const useNavigator = () => usePlace().navigator;

/** The page, sheet, dialog or popup around the component; undefined in the home view. */
export function useRoute(): Route | undefined {
  const { layer } = usePlace();
  return layer instanceof Route ? layer : undefined;
}

interface ShowOptions extends Omit<RouteOptions, 'theme'> {
  /** Over the whole screen, not only over the area of the nearest navigator. */
  isGlobal?: boolean;
}

/** Opens content over the nearest navigator in the colours of the caller. Resolves with what it is closed with. */
export function useShow() {
  const nearest = useNavigator();
  const theme = useThemeSource();
  return useCallback(
    <T,>({ isGlobal, ...options }: ShowOptions) =>
      (isGlobal ? nearest.outermost : nearest).push<T>({ ...options, theme }),
    [nearest, theme],
  );
}

/** While active, back first asks this guard whether the surrounding page may close. The newest is asked first. */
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
  /** Only the app's own view has `rootNavigator`; others make theirs. */
  navigator?: Navigator;
  children: ReactNode;
}

export function NavigatorView({ navigator: given, children }: NavigatorViewProps) {
  const around = useContext(Place);
  const [navigator] = useState(() => given ?? new Navigator(around));
  const routes = useSyncExternalStore(navigator.routes.listen, navigator.routes.get);
  const theme = useThemeSource();

  useEffect(() => {
    around?.layer.navigators.add(navigator);
    // What is open stays open: a page that is only hidden comes back as it was.
    return () => void around?.layer.navigators.delete(navigator);
  }, [around, navigator]);
  useEscape(navigator, !around);

  return (
    <div
      className={css.navigator}
      data-outermost={!around || undefined}
      data-in-sheet={navigator.isInSheet || undefined}
    >
      <div
        className={css.home}
        data-aside={pushesAside(routes) || undefined}
        inert={navigator.top !== navigator.home}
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

/** A page that slides in moves what lies right under it a little way along. */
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
    <div className={css.layer} data-surface={kind} data-aside={isAside || undefined} inert={!isTop}>
      <div
        ref={backdrop}
        className={css.backdrop}
        // The second half of a double tap on the opener lands here, and must not close what the first half opened.
        onClick={({ detail }) => !isPage && isDismissible && detail < 2 && route.navigator.back()}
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

/** Focus goes into what opens, and back to where it was when that closes. */
function useFocus(surface: { current: HTMLElement | null }, isOpen: boolean) {
  const [opener] = useState(() => document.activeElement);
  useLayoutEffect(() => {
    const inside = surface.current!.contains(document.activeElement);
    if (isOpen && !inside) surface.current!.focus({ preventScroll: true });
    const isFree = inside || document.activeElement === document.body;
    if (!isOpen && isFree && opener instanceof HTMLElement) opener.focus({ preventScroll: true });
  }, [surface, isOpen, opener]);
}

/** A popup stays beside its control, also when the layout changes. */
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
