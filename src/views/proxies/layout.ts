/** Heights and places of cards and group headers, known before anything is drawn. All in pixels. */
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

/** Room that the cards take, with the gap below each row. */
export const getCardsHeight = (count: number, { columns, height }: Cards): number =>
  Math.ceil(count / columns) * (height + gap);

/** From the top of the first row to that of the selected card; the first row stands for an unknown card. */
export function getScrollToSelectedOffset({ all }: Group, selected: string | null, cards: Cards): number {
  const index = all.findIndex(({ name }) => name === selected);
  return Math.floor(Math.max(0, index) / cards.columns) * (cards.height + gap);
}

/** Where each group begins in the list, and at last where the list ends. */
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

/** The scroll offset that shows a header whole, without moving more than needed. */
export function offsetToShowHeader(
  top: number,
  height: number,
  view: { top: number; height: number },
): number {
  if (top < view.top) return top;
  const hidden = top + height - (view.top + view.height);
  return hidden > 0 ? view.top + hidden + 24 : view.top;
}
