import type { Page } from 'playwright-core';

/** Finds unreadable text on the current screen: clipped without an ellipsis, stacked, overlapping or overflowing. */
export const layoutViolations = (page: Page): Promise<string[]> => page.evaluate(findViolations);

/** Runs in the page, so it cannot use anything outside its own body. */
function findViolations(): string[] {
  interface Line {
    text: string;
    element: Element;
    box: DOMRect;
  }
  /** Tolerance in pixels, since glyphs may extend slightly beyond their line box. */
  const slack = 3;

  const linesOf = (node: Node): Line[] => {
    const element = node.parentElement!;
    const text = node.textContent!.trim();
    if (!text || !element.checkVisibility() || element.closest('[inert], [aria-hidden=true]')) return [];
    const range = new Range();
    range.selectNode(node);
    return [...range.getClientRects()].map((box) => ({ text, element, box }));
  };
  const around = (element: Element | null): Element[] =>
    element ? [element, ...around(element.parentElement)] : [];
  const shared = (a: DOMRect, b: DOMRect) => ({
    width: Math.min(a.right, b.right) - Math.max(a.left, b.left),
    height: Math.min(a.bottom, b.bottom) - Math.max(a.top, b.top),
  });
  const meet = (a: DOMRect, b: DOMRect) => Math.min(...Object.values(shared(a, b))) > slack;
  /** The nearest ancestor that clips its overflow. */
  const frameOf = ({ element }: Line) =>
    around(element).find((each) => getComputedStyle(each).overflow !== 'visible') ?? document.body;

  const isCut = (line: Line) => {
    const frame = frameOf(line);
    const { overflowY, textOverflow, webkitLineClamp } = getComputedStyle(frame);
    if (overflowY === 'auto' || textOverflow === 'ellipsis' || webkitLineClamp !== 'none') return false;
    const { width, height } = shared(line.box, frame.getBoundingClientRect());
    // Fully hidden text is assumed to be intentional.
    return width > 0 && height > 0 && (width < line.box.width - slack || height < line.box.height - slack);
  };

  /** Squeezed into a column of single characters. */
  const isStacked = ({ text, element }: Line) => {
    const own = lines.filter((other) => other.element === element && other.text === text);
    const width = 1.5 * parseFloat(getComputedStyle(element).fontSize);
    return text.length > 1 && own.length > 1 && own.every(({ box }) => box.width < width);
  };

  const lines: Line[] = [];
  const nodes = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  while (nodes.nextNode()) lines.push(...linesOf(nodes.currentNode));
  const overlaps = lines.flatMap((a, index) =>
    lines
      .slice(index + 1)
      .filter((b) => a.element !== b.element && meet(a.box, b.box) && frameOf(a) === frameOf(b))
      .map((b) => `"${a.text}" lies over "${b.text}"`),
  );
  const tooWide = [...document.querySelectorAll('body *')].filter(
    (each) =>
      getComputedStyle(each).overflowY === 'auto' &&
      each.clientHeight > innerHeight / 2 &&
      each.scrollWidth > each.clientWidth + slack &&
      !each.querySelector('[role=tabpanel]'),
  );
  return [
    ...lines.filter(isCut).map(({ text }) => `"${text}" is cut off`),
    ...lines.filter(isStacked).map(({ text }) => `"${text}" is stacked`),
    ...overlaps,
    ...tooWide.map(({ textContent }) => `"${textContent.slice(0, 40)}" is wider than its page`),
  ];
}
