/** Tabs over swipeable pages. Only the current page and its neighbours are rendered. */
import { useId, useLayoutEffect, useRef, useState, type KeyboardEvent, type ReactNode } from 'react';
import swipingCss from './swiping.module.css';
import css from './TabPages.module.css';
import { useSwiping } from './use-swiping.ts';

interface TabPage {
  id: string;
  title: string;
}

interface TabPagesProps<T extends TabPage> {
  tabs: readonly T[];
  /** Id of the current page. */
  value: string | undefined;
  /**
   * Asks the owner to change `value`. Clicks, arrow keys and swipes all end here, and the
   * selection does not move until the owner passes the new id back.
   */
  onChanged: (id: string) => void;
  /** Rendered at the end of the tab strip when the tabs overflow. */
  more?: ReactNode;
  children: (tab: T) => ReactNode;
}

export function TabPages<T extends TabPage>({ tabs, value, onChanged, more, children }: TabPagesProps<T>) {
  const id = useId();
  // An undefined or unknown id gives -1 from `findIndex`, which is raised to 0 to select the first
  // tab.
  const shown = Math.max(
    0,
    tabs.findIndex((tab) => tab.id === value),
  );
  const strip = useRef<HTMLDivElement>(null);
  const hasMore = useOverflow(strip, tabs);
  // An index without a tab is ignored. `position` can lie between two pages: with `shown` 3 and a
  // position of 0.4, pages 0, 1 and 3 are rendered, so the target of a jump has its content before
  // the slide arrives.
  const { pages, handlers, position } = useSwiping(
    shown,
    (index) => tabs[index] && onChanged(tabs[index].id),
  );
  useLayoutEffect(() => {
    // The strip must contain nothing but the tab buttons, as its children are looked up by tab
    // index. With no tabs this is undefined.
    const tab = strip.current!.children[shown] as HTMLElement | undefined;
    // Stops 48 px before the tab, so that part of the previous one stays visible. For the first
    // tab the negative offset is clamped to 0 by the browser.
    if (tab) strip.current!.scrollTo({ left: tab.offsetLeft - 48, behavior: 'smooth' });
  }, [shown]);
  return (
    <div className={css.view}>
      <div className={css.top} data-more={hasMore || undefined}>
        <div ref={strip} className={css.strip} role="tablist" onKeyDown={moveFocus}>
          {tabs.map((tab, index) => (
            <button
              key={tab.id}
              type="button"
              role="tab"
              id={`${id}-${index}`}
              className={css.tab}
              aria-selected={index === shown}
              tabIndex={index === shown ? 0 : -1}
              onClick={() => onChanged(tab.id)}
            >
              {tab.title}
            </button>
          ))}
        </div>
        {hasMore && more && <div className={css.more}>{more}</div>}
      </div>
      <div ref={pages} className={swipingCss.pages} {...handlers}>
        {tabs.map((tab, index) => (
          <div
            key={tab.id}
            className={swipingCss.page}
            role="tabpanel"
            aria-labelledby={`${id}-${index}`}
            inert={index !== shown}
          >
            {(index === shown || Math.abs(index - Math.round(position)) <= 1) && children(tab)}
          </div>
        ))}
      </div>
    </div>
  );
}

/**
 * `content` is there to run the effect again: the observer notices a change in the strip's own
 * size, but not that new tabs made its content wider.
 */
function useOverflow(element: { current: HTMLElement | null }, content: unknown) {
  const [isOver, setIsOver] = useState(false);
  useLayoutEffect(() => {
    const list = element.current!;
    const measure = () => setIsOver(list.scrollWidth > list.clientWidth);
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(list);
    return () => observer.disconnect();
  }, [element, content]);
  return isOver;
}

/**
 * Left and right arrows focus the adjacent tab and click it, which selects it. Other keys have no
 * step. At either end the index falls outside the array, so `next` is undefined and nothing
 * happens; the focus does not wrap around.
 */
function moveFocus(event: KeyboardEvent<HTMLElement>) {
  const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key];
  if (!step) return;
  const tabs = [...event.currentTarget.children] as HTMLElement[];
  const next = tabs[tabs.indexOf(event.target as HTMLElement) + step];
  next?.focus();
  next?.click();
}
