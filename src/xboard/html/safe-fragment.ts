/** Turns panel HTML into nodes that are safe inside the app's own page, beside the bridge. */
import DOMPurify, { type Config } from 'dompurify';
import { resolveResource, resolveTutorialLink } from './addresses.ts';
import { isWithinLimits } from './limits.ts';
import { htmlToPlainText } from './rich-text.ts';

const formTags = ['form', 'input', 'select', 'textarea'];
const mediaTags = ['map', 'area', 'audio', 'video', 'source', 'track'];
/** These can refer to the app's own elements, be mistaken for them, or take their focus. */
const pageAttributes = ['id', 'name', 'for', 'form', 'tabindex', 'autofocus'];
/** The top layer is drawn outside every box. */
const topLayerAttributes = ['popover', 'popovertarget', 'command', 'commandfor'];

const rules = {
  USE_PROFILES: { html: true },
  FORBID_TAGS: ['style', 'template', 'dialog', ...formTags, ...mediaTags],
  FORBID_ATTR: ['srcset', 'background', 'download', ...pageAttributes, ...topLayerAttributes],
  ALLOW_DATA_ATTR: false,
  ADD_ATTR: ['data-xb-copy'],
  ADD_URI_SAFE_ATTR: ['data-xb-copy'],
  RETURN_DOM_FRAGMENT: true,
} satisfies Config;

export interface SafeFragment {
  /** Loads nothing by itself: its images have no source. */
  fragment: DocumentFragment;
  /** Each image with its http(s) or data URL; null if it has none that is allowed. */
  images: Map<HTMLImageElement, string | null>;
}

/** Insert the nodes as they are: serializing and parsing them again could change their meaning. */
export function safeFragment(html: string, base: string): SafeFragment {
  const fragment = isWithinLimits(html)
    ? (DOMPurify.sanitize(html, rules) ?? new DocumentFragment())
    : plainText(html);
  const images: SafeFragment['images'] = new Map();
  for (const element of fragment.querySelectorAll<HTMLElement>('[style]')) dropStyleUrls(element.style);
  for (const link of fragment.querySelectorAll('a')) {
    const url = resolveTutorialLink(link.getAttribute('href'), base);
    if (url) Object.assign(link, { href: url, rel: 'noopener noreferrer' });
    else link.removeAttribute('href');
  }
  for (const button of fragment.querySelectorAll('button')) {
    button.textContent = button.textContent.trim() || '复制';
    button.disabled = !button.hasAttribute('data-xb-copy');
  }
  for (const image of fragment.querySelectorAll('img')) {
    images.set(image, resolveResource(image.getAttribute('src'), base || undefined, { allowData: true }));
    image.removeAttribute('src');
    image.alt ||= '';
  }
  return { fragment, images };
}

function plainText(html: string): DocumentFragment {
  const fragment = new DocumentFragment();
  fragment.append(htmlToPlainText(html));
  return fragment;
}

/** A relative URL would reach the app's host. Custom properties keep their escapes, which could hide one. */
function dropStyleUrls(style: CSSStyleDeclaration): void {
  for (const name of Array.from(style)) {
    const value = style.getPropertyValue(name);
    // A shorthand that is only resolved later, as with var(), leaves its longhands empty.
    if (!value || /url\(|image-set\(|\\/i.test(value)) style.removeProperty(name);
  }
}
