/** Tidies HTML written in the panel: into plain text, or into a fragment that fits the app's theme. Neither sanitizes. */

/**
 * Replaces the matches whose group, the closing delimiter, is present. Patterns match unclosed text too, because
 * failing at the end of the text for every opening delimiter would take quadratic time.
 */
const replaceClosed = (text: string, pattern: RegExp, replacement = '') =>
  text.replace(pattern, (match, closing?: string) => (closing ? replacement : match));

/** In the order of decoding. */
const entities = { nbsp: ' ', amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };

export function htmlToPlainText(html: string): string {
  let text = html.replace(/<\s*br\s*(?:\/\s*)?>|<\/\s*(?:p|div|li|tr|h[1-6])\s*>/gi, '\n');
  text = replaceClosed(text, /<\s*li\b[^>]*(>)?/gi, '• ');
  text = replaceClosed(text, /<[^>]+(>)?/g);
  for (const [name, character] of Object.entries(entities)) text = text.replaceAll(`&${name};`, character);
  return text
    .replace(/&#(\d+|x[\da-f]+);/gi, (reference, digits: string) => {
      const code = Number(`0${digits}`);
      return code <= 0x10ffff ? String.fromCodePoint(code) : reference;
    })
    .split('\n')
    .map((line) => line.trimEnd())
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
}

const clutter = [
  ...['style', 'script', 'head'].map((tag) => new RegExp(`<${tag}\\b[^]*?(</${tag}>|$)`, 'gi')),
  /<!--[^]*?(-->|$)/g,
  // Placeholders of the panel's templates.
  /\{\{[^}]*(\}\})?/g,
  // The variables were declared in a style sheet that is gone.
  /(?<![a-z-])[a-z-]+\s*:\s*var\([^)]*(\)\s*;?)?/gi,
];

/** The body without style sheets, scripts and placeholders, and without text colours that lack a background. */
export function cleanRichHtml(html: string): string {
  const [, body, closing] = /<body\b[^>]*>?([^]*?)(<\/body>|$)/i.exec(html) ?? [];
  return clutter
    .reduce((text, pattern) => replaceClosed(text, pattern), closing ? body! : html)
    .replace(/style\s*=\s*"([^"]*)"/gi, withoutTextColor)
    .trim();
}

function withoutTextColor(attribute: string, style: string): string {
  if (/background/i.test(style)) return attribute;
  const kept = style.split(';').filter((part) => part.trim() && !/^\s*color\s*:/i.test(part));
  return kept.length > 0 ? `style="${kept.join(';')}"` : '';
}
