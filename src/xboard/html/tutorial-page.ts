/** Builds one safe, self-contained document from a tutorial article. */
import chineseFontUrl from '@fontsource-variable/noto-sans-sc/wght.css?url';
import type { Config } from 'dompurify';
import { randomText } from '../util/encryption.ts';
import { resolveResource } from './addresses.ts';
import { parseInSlices, sanitizeInSlices, timeSlices } from './in-slices.ts';
import { adaptElement } from './tutorial-elements.ts';
import { tutorialScript } from './tutorial-script.ts';

interface Look {
  /** Ignored for an article with colours of its own, which were chosen for a light page. */
  isDark: boolean;
  /**
   * Multiplies the 15px base size of the body text, so 1.2 gives 18px.
   */
  textScale: number;
}

/** Catches what changes its meaning when it is serialized and parsed again. URLs were checked before. */
const rules = {
  ADD_TAGS: ['link', 'meta', 'use'],
  ADD_ATTR: ['content'],
  ADD_URI_SAFE_ATTR: ['srcset', 'poster', 'background', 'content'],
  FORBID_TAGS: ['form'],
  // Anchors may have ids such as "title". Without forms and named images, nothing can shadow a DOM member.
  SANITIZE_DOM: false,
} satisfies Config;

/**
 * Works in a fixed order: parse, read the base and colours, adapt each element, sanitize, and only
 * then insert the reader's own head and script. The sanitizer therefore never sees those two parts
 * and cannot strip them. A base that does not resolve rejects the promise with a RangeError before
 * the article is parsed.
 */
export async function buildTutorialHtml(article: string, resourceBase: string, look: Look): Promise<string> {
  const site = resolveResource(resourceBase, undefined);
  if (!site) throw new RangeError('resourceBase must be an HTTP(S) resource source');
  const parsed = await parseInSlices(article);
  // Both addresses are worked out before the loop below starts to change elements.
  const bases = { site, page: effectiveBase(parsed, site) };
  const isDark = look.isDark && !hasOwnColors(parsed);
  const endStep = timeSlices();
  // `querySelectorAll` returns descendants only, so the root is put in front. Spreading into an
  // array fixes the list before `adaptElement` touches the tree.
  for (const element of [parsed, ...parsed.querySelectorAll('*')]) {
    adaptElement(element, bases);
    await endStep();
  }

  const root = await sanitizeInSlices(parsed, rules);
  // The same nonce goes into the policy and onto the script tag. If the two differed, the browser
  // would refuse to run the script.
  const nonce = randomText();
  // Goes in at the very start of the head, because a policy in a meta element does not cover
  // content that precedes it.
  root.querySelector('head')!.insertAdjacentHTML('afterbegin', head(nonce, { ...look, isDark }));
  const script = `<script nonce="${nonce}" data-xb-reader="script">${tutorialScript}</script>`;
  // A frame set has no body.
  (root.querySelector('body') ?? root).insertAdjacentHTML('beforeend', script);
  if (!root.hasAttribute('lang')) root.lang = 'zh-CN';
  return `<!DOCTYPE html>\n${root.outerHTML}`;
}

/**
 * Takes the first `base` element that resolves, skipping unusable ones, and falls back to the
 * site. The fragment is cut off, so a base ending in "guide#top" becomes one ending in "guide".
 */
function effectiveBase(root: Element, site: string): string {
  const own = [...root.querySelectorAll('base')].map((base) =>
    resolveResource(base.getAttribute('href'), site),
  );
  return (own.find(Boolean) ?? site).split('#')[0]!;
}

/**
 * The name must start a declaration: "margin:0; color:red" matches, while "border-color:red" does
 * not.
 */
const setsColor = /(?:^|;)\s*(?:color|background(?:-color)?)\s*:/i;

/**
 * A style on a `form` does not count, since the sanitizing rules drop that element.
 */
const hasOwnColors = (root: Element) =>
  root.querySelector('style, link[rel="stylesheet"]') !== null ||
  [...root.querySelectorAll('[style]:not(form)')].some((each) => setsColor.test(each.getAttribute('style')!));

/**
 * Denies everything first, then opens single kinds. Inline styles must stay allowed, or the
 * reader's own style block and the article's style attributes would have no effect.
 */
const policy = (nonce: string) =>
  [
    "default-src 'none'",
    `script-src 'nonce-${nonce}'`,
    "style-src 'unsafe-inline' http: https:",
    ...['img', 'font', 'media'].map((kind) => `${kind}-src http: https: data:`),
    ...['connect-src', 'frame-src', 'object-src', 'form-action', 'base-uri'].map((name) => `${name} 'none'`),
  ].join('; ');

/** It comes before the article's own styles, so those win. */
const head = (nonce: string, { isDark, textScale }: Look) => `<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1.0">
<meta name="referrer" content="no-referrer">
<meta http-equiv="Content-Security-Policy" content="${policy(nonce)}">
<link rel="stylesheet" href="${chineseFontUrl}">
<style data-xb-reader="styles">
html { color-scheme: ${isDark ? 'dark' : 'light'}; }
body {
  margin: 0; padding: 20px; box-sizing: border-box; overflow-wrap: anywhere;
  font-family: -apple-system, "Segoe UI", Roboto, "Noto Sans CJK SC", "PingFang SC", "Microsoft YaHei",
    "Noto Sans SC Variable", system-ui, sans-serif;
  font-size: ${15 * textScale}px; line-height: 1.75;
  background: ${isDark ? '#111318' : '#ffffff'}; color: ${isDark ? '#e5e7eb' : '#202124'};
}
img, video { max-width: 100%; height: auto; }
img { cursor: zoom-in; }
pre { overflow-x: auto; overflow-wrap: normal; }
table { display: block; max-width: 100%; overflow-x: auto; }
a { color: ${isDark ? '#8ab4f8' : '#1967d2'}; }
button { min-height: 40px; padding-inline: 16px; font: inherit; }
button, [data-xb-copy], [data-xb-jump] { cursor: pointer; }
</style>`;
