/** Which URLs in panel HTML are allowed, and what they resolve to: links, images, source sets and CSS. */

/** No SVG and no HTML: both can hold scripts. */
const mediaData =
  /^data:(?:image\/(?:png|jpe?g|gif|webp|avif|bmp)|font\/[\w.+-]+|application\/(?:font-woff|x-font-[\w.+-]+)|(?:audio|video)\/[\w.+-]+)[;,]/i;

type Text = string | null | undefined;

// oxlint-disable-next-line no-control-regex
const cleanUrl = (text: Text) => (text ?? '').replace(/[\x00-\x1f\x7f]/g, '').trim();

function parseUrl(text: string, base?: string): URL | null {
  try {
    return new URL(text, base);
  } catch {
    return null;
  }
}

const isWeb = (url: URL | null): url is URL => /^https?:$/.test(url?.protocol ?? '');
const isContact = (url: URL | null): url is URL => /^(mailto|tel):$/.test(url?.protocol ?? '');

/** An http(s) URL without a login, resolved against the base; otherwise null. */
export function resolveResource(
  raw: Text,
  base: string | undefined,
  { allowData = false, allowFragment = false } = {},
): string | null {
  const text = cleanUrl(raw);
  if (!text) return null;
  if ((allowFragment && text.startsWith('#')) || (allowData && mediaData.test(text))) return text;
  const url = parseUrl(text, base);
  return isWeb(url) && !url.username && !url.password ? url.href : null;
}

/** The target of a link in a tutorial. "#/…" is a route of the panel's site, not an anchor. */
export function resolveLink(raw: string, base: string): string | null {
  const text = cleanUrl(raw);
  if (isContact(parseUrl(text))) return text;
  return resolveResource(text, base, { allowFragment: !text.startsWith('#/') });
}

/** The URL to open for a link in panel HTML, or null if it must not be opened. */
export function resolveTutorialLink(link: Text, base: Text): string | null {
  const text = link?.trim();
  if (!text || text.startsWith('#')) return null;
  const url = parseUrl(text) ?? (base ? parseUrl(text, base) : null);
  return isWeb(url) || isContact(url) ? url!.href : null;
}

export function rewriteSrcset(srcset: string, base: string): string {
  // A URL may contain commas, but one at its end closes the candidate.
  const candidates = srcset.matchAll(/([^\s,](?:\S*[^\s,])?)(?:,|([^,]*))/g);
  return [...candidates]
    .flatMap(([, text, descriptor = '']) => {
      const url = resolveResource(text, base, { allowData: true });
      return url ? `${url} ${descriptor.trim()}`.trimEnd() : [];
    })
    .join(', ');
}

// Closing quotes and parentheses are optional, so that a match never fails late: that would take quadratic time.
const cssString = String.raw`"((?:[^"\\]+|\\[^])*)"?|'((?:[^'\\]+|\\[^])*)'?`;
const cssUrls = new RegExp(
  String.raw`url\(\s*(?:${cssString}|((?:[^)\\]+|\\[^])*))\s*\)?|@import\s*(?:${cssString})`,
  'gi',
);

export function rewriteCss(css: string, base: string): string {
  const rewritten = css.replace(cssUrls, (match, ...groups: (string | undefined)[]) => {
    const isImport = match.startsWith('@');
    const text = unescapeCss(groups.slice(0, 5).join(''));
    const url = resolveResource(text, base, { allowData: !isImport, allowFragment: !isImport });
    return `${isImport ? '@import ' : ''}url("${(url ?? 'about:blank').replace(/[\\"]/g, '\\$&')}")`;
  });
  // A decoded escape could spell a tag that ends the style element. "width < 600px" and "<=" cannot begin one.
  return rewritten.replace(/<(?![\s=])/g, '\\3c ');
}

const unescapeCss = (text: string) =>
  text.replace(/\\(?:([\da-f]{1,6})\s?|([^\r\n]))/gi, (_, digits: string, literal?: string) => {
    if (literal !== undefined) return literal;
    const code = parseInt(digits, 16);
    return code > 0 && code <= 0x10ffff ? String.fromCodePoint(code).toWellFormed() : '\ufffd';
  });
