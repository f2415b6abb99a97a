/** Heights and offsets of cards and group headers in pixels, computed before rendering. */
import type { Group } from '../../models/proxies.ts';
import type { ProxyCardType } from '../../models/settings.ts';
import { lineHeight, type TextStyle } from '../../theme/typography.ts';

export const gap = 8;

export function getItemHeight(type: ProxyCardType, textScale: number): number {
  const line = (style: TextStyle) => lineHeight(style, textScale);
  const shrink = 2 * line('bodyMedium') + line('bodySmall') + 28;
  const heights = { expand: shrink + line('labelSmall') + 6, shrink, min: shrink - line('bodyMedium') };
  return heights[type];
}

export const getHeaderHeight = (textScale: number): number =>
  lineHeight('titleMedium', textScale) + lineHeight('bodyMedium', textScale) + 26;

interface Cards {
  columns: number;
  height: number;
}

/** Total height of `count` cards, including the gap below each row. */
export const getCardsHeight = (count: number, { columns, height }: Cards): number =>
  Math.ceil(count / columns) * (height + gap);

/** Returns the offset of the selected card's row from the first row, or 0 if the card is unknown. */
export function getScrollToSelectedOffset({ all }: Group, selected: string | null, cards: Cards): number {
  const index = all.findIndex(({ name }) => name === selected);
  return Math.floor(Math.max(0, index) / cards.columns) * (cards.height + gap);
}

/** Returns the top offset of each group, followed by the total height of the list. */
export function listLayout(
  groups: readonly Group[],
  unfolded: ReadonlySet<string>,
  cards: Cards,
  headerHeight: number,
): number[] {
  const tops = [0];
  for (const { name, all } of groups)
    tops.push(
      tops.at(-1)! + headerHeight + gap + (unfolded.has(name) ? getCardsHeight(all.length, cards) : 0),
    );
  return tops;
}

/** Returns the scroll offset that shows a header in full with as little scrolling as possible. */
export function offsetToShowHeader(
  top: number,
  height: number,
  view: { top: number; height: number },
): number {
  if (top < view.top) return top;
  const hidden = top + height - (view.top + view.height);
  return hidden > 0 ? view.top + hidden + 24 : view.top;
}
