/** Adapts one element of a tutorial to the reader: absolute URLs, links in place of frames, data in place of handlers. */
import { resolveLink, resolveResource, rewriteCss, rewriteSrcset } from './addresses.ts';
import { copiedText, jumpTarget, toCopyAttribute } from './inline-handlers.ts';

export interface Bases {
  /** The panel's web site, which jumps lead to. */
  site: string;
  /** What the article's URLs resolve against: the site, or the article's own `base` element. */
  page: string;
}

/** The reader runs scripts, so it would parse the content of `noscript` differently than the builder did. */
const removedTags = new Set([
  'script',
  'noscript',
  'base',
  'object',
  'embed',
  'applet',
  'template',
  'foreignObject',
]);

export function adaptElement(element: Element, bases: Bases): void {
  // A form's fields shadow its methods. The sanitizer removes the tag and keeps the content.
  if (element instanceof HTMLFormElement) return;
  const tag = element.localName;
  if (isUnwanted(element)) return element.remove();
  if (tag === 'iframe' || tag === 'frame') return replaceFrame(element, bases.page);
  if (element.hasAttributes()) adaptAttributes(element, bases);
  if (tag === 'style') adaptStyles(element, bases.page);
  if (tag === 'link' && /stylesheet/i.test(element.getAttribute('rel')!)) loadLater(element);
  if (tag === 'button') element.setAttribute('type', 'button');
  if (tag === 'img') {
    if (!element.hasAttribute('loading')) element.setAttribute('loading', 'lazy');
    // A named image shadows the member of `document` with that name.
    element.removeAttribute('name');
  }
  if (isLink(element)) element.setAttribute('rel', 'noopener noreferrer');
}

const isLink = ({ localName }: Element) => localName === 'a' || localName === 'area';

function isUnwanted(element: Element): boolean {
  const lowerCase = (name: string) => element.getAttribute(name)?.toLowerCase() ?? '';
  if (element.localName === 'link') return !['stylesheet', 'icon'].includes(lowerCase('rel'));
  if (element.localName === 'meta')
    return element.matches('[http-equiv], [charset]') || ['viewport', 'referrer'].includes(lowerCase('name'));
  return removedTags.has(element.localName);
}

function replaceFrame(frame: Element, base: string): void {
  const href = resolveResource(frame.getAttribute('src'), base);
  if (!href) return frame.remove();
  const link = document.createElement('a');
  frame.replaceWith(Object.assign(link, { href, rel: 'noopener noreferrer', textContent: '查看嵌入内容' }));
}

/** A silent style sheet must not hold up the text: `applyStyleSheets` in the reader's script applies it once it is there. */
function loadLater(element: Element): void {
  element.setAttribute('data-xb-media', element.getAttribute('media') ?? 'all');
  element.setAttribute('media', 'print');
}

/** Imports are valid only at the start, where other styles can override them. */
const leadingImport = /^(?:\s|\/\*(?:[^*]|\*(?!\/))*\*\/)*(@import url\("[^"]*"\)[^;]*;?)/;

function adaptStyles(element: Element, base: string): void {
  let styles = rewriteCss(element.textContent, base);
  for (let found; (found = leadingImport.exec(styles)); styles = styles.slice(found[0].length)) {
    // The import keeps its own conditions, and those of the element.
    const part = element.cloneNode() as Element;
    part.textContent = found[1]!;
    loadLater(part);
    element.before(part);
  }
  element.textContent = styles;
}

const removedAttributes =
  /^(on|data-xb-|(data-original-onclick|srcdoc|nonce|action|formaction|ping|target)$)/;

function adaptAttributes(element: Element, bases: Bases): void {
  const handler = element.getAttribute('data-original-onclick') ?? element.getAttribute('onclick');
  for (const name of element.getAttributeNames()) {
    const value = element.getAttribute(name)!;
    const adapted = removedAttributes.test(name) ? null : adaptValue(element, name, value, bases.page);
    if (adapted === null) element.removeAttribute(name);
    else if (adapted !== value) element.setAttribute(name, adapted);
  }
  if (!handler) return;
  const text = copiedText(handler);
  if (text) element.setAttribute('data-xb-copy', toCopyAttribute(text));
  const id = jumpTarget(handler);
  if (id) element.setAttribute('data-xb-jump', new URL(`/#/docs/${id}`, bases.site).href);
}

/** Null removes the attribute. */
function adaptValue(element: Element, name: string, value: string, base: string): string | null {
  switch (name) {
    case 'href':
    case 'xlink:href':
      return isLink(element)
        ? resolveLink(value, base)
        : resolveResource(value, base, { allowFragment: true });
    case 'src':
    case 'poster':
    case 'background':
      return resolveResource(value, base, { allowData: true });
    case 'srcset':
      return rewriteSrcset(value, base) || null;
    case 'style':
      return rewriteCss(value, base);
    default:
      return value;
  }
}
