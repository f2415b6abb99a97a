/** Parses and sanitizes a document in slices of time, so that a long article does not freeze the page. */
import DOMPurify, { type Config } from 'dompurify';
import { pause } from '../../common/timing.ts';
import { parseInSteps } from './limits.ts';

const sliceTime = 10;
const elementsAtOnce = 100;

/** Await the returned function after each small step: it pauses once a slice is used up. */
export function timeSlices(): () => Promise<void> {
  let start = performance.now();
  return async () => {
    if (performance.now() - start < sliceTime) return;
    await pause();
    start = performance.now();
  };
}

/** Returns the root of a document that has no window, so nothing in it loads or runs. Throws if it exceeds the limits. */
export async function parseInSlices(html: string): Promise<HTMLElement> {
  const endStep = timeSlices();
  const steps = parseInSteps(html);
  let step = steps.next();
  for (; !step.done; step = steps.next()) await endStep();
  return step.value;
}

/** The sanitizer keeps these and judges their children as it does the body's, so they can be split. */
const containers = new Set('div main section article center ul ol table tbody tr td'.split(' '));

/** Takes a whole document apart, and returns its sanitized root. */
export async function sanitizeInSlices(root: HTMLElement, rules: Config): Promise<HTMLElement> {
  const endStep = timeSlices();
  // It has no window either; in a fragment of the page's own document, images would start to load.
  const batch = document.createElement('template').content;
  let size = 0;

  async function flush(parent: Element): Promise<void> {
    parent.append(DOMPurify.sanitize(batch, { ...rules, RETURN_DOM_FRAGMENT: true }) ?? '');
    batch.replaceChildren();
    size = 0;
    await endStep();
  }

  async function fill(parent: Element, nodes: readonly Node[]): Promise<void> {
    for (const node of nodes) {
      const count =
        node instanceof Element ? Element.prototype.querySelectorAll.call(node, '*').length + 1 : 0;
      const children = count > elementsAtOnce && isContainer(node) ? takeChildren(node) : null;
      batch.append(node);
      size += children ? 1 : count;
      if (children || size >= elementsAtOnce) await flush(parent);
      if (children) await fill(parent.lastElementChild!, children);
    }
    await flush(parent);
  }

  const content = takeChildren(root.querySelector(':scope > body'));
  const clean = DOMPurify.sanitize(root, { ...rules, WHOLE_DOCUMENT: true, RETURN_DOM: true }) as HTMLElement;
  await fill(clean.querySelector(':scope > body') ?? clean, content);
  return clean;
}

const isContainer = (node: Node) => node instanceof HTMLElement && containers.has(node.localName);

function takeChildren(parent: Node | null): Node[] {
  const children = [...(parent?.childNodes ?? [])];
  if (parent) parent.textContent = '';
  return children;
}
