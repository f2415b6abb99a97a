/**
 * Limits of the panel's HTML. Beyond them, parsing and sanitizing take quadratic time and freeze the app. Real texts stay
 * far below.
 */

/** The parser itself nests no deeper than 512, and then keeps a list of all the elements that are still open. */
const maxDepth = 500;
const maxAttributes = 500;
/** Browsers create a style sheet for each "@import", also in a document that loads nothing. */
const maxImports = 100;

/** A text of this length is fast, whatever it contains. */
const harmlessLength = 16 * 1024;
const charactersAtOnce = 4096;

/** Yields after each step, and returns the root of a document without a window. Throws if the text exceeds the limits. */
export function* parseInSteps(html: string): Generator<void, HTMLElement> {
  const parsed = document.implementation.createHTMLDocument();
  // Through the prototype, because an element such as `<img name="write">` shadows the document's own member.
  const call = (method: 'open' | 'write' | 'close', ...args: string[]) =>
    Reflect.apply(Reflect.get(Document.prototype, method), parsed, args);
  const root = (): HTMLElement => Reflect.get(Document.prototype, 'documentElement', parsed);
  call('open');
  for (let at = 0; at < html.length; at += charactersAtOnce) {
    call('write', html.slice(at, at + charactersAtOnce));
    checkDepth(root());
    yield;
  }
  call('close');
  for (const element of [root(), ...root().querySelectorAll('*')])
    if (Reflect.get(Element.prototype, 'attributes', element).length > maxAttributes)
      throw new RangeError('An element has too many attributes');
  const styles = Array.from(root().querySelectorAll('style'), ({ textContent }) => textContent).join('');
  // The backslash may begin an escaped "i".
  if (styles.split(/@[i\\]/i).length - 1 > maxImports)
    throw new RangeError('The styles have too many imports');
  return root();
}

/** The last elements of all levels include those that are still open. */
function checkDepth(root: Element | null): void {
  let depth = 0;
  for (let at = root; at; at = Reflect.get(Element.prototype, 'lastElementChild', at))
    if (++depth > maxDepth) throw new RangeError('The elements are nested too deeply');
}

export function isWithinLimits(html: string): boolean {
  if (html.length <= harmlessLength) return true;
  try {
    const steps = parseInSteps(html);
    while (!steps.next().done);
    return true;
  } catch {
    return false;
  }
}
