/** HTML that tries to run code, navigate or cover the app, and a check that no such content remains. */

const run = 'globalThis.hasRun=1';
/**
 * The image cannot load, so its error handler fires. `run` has no spaces or quotes and therefore
 * works as an unquoted attribute.
 */
const image = `<img src=x onerror=${run}>`;
const refresh = '<meta http-equiv=refresh content=0;url=/elsewhere>';

/**
 * Each key names the trick in its value. Some become active only through cleaning: if
 * `<script></script>` is cut out of `<scr<script></script>ipt>`, a new `<script>` remains, and
 * `<im{{}}g` becomes `<img` once the placeholder is filled with nothing.
 */
export const hostileHtml: Readonly<Record<string, string>> = {
  'event handlers': `${image}<svg onload="${run}"></svg><details open ontoggle="${run}"></details><a onclick="${run}">a</a>`,
  'split script tags': `<scr<script></script>ipt>${run}</scr<script></script>ipt><script>${run}</script>`,
  'tags split by placeholders': `<im{{}}g src=x on{{}}error=${run}><me<!---->ta http-equiv=refresh content=0;url=/elsewhere>`,
  noscript: `<noscript><p title="</noscript>${image}${refresh}"></p></noscript>`,
  forms:
    '<form action="/elsewhere"><input type=image src=x><button formaction="/elsewhere">a</button></form>',
  'meta refresh': `${refresh}<p>${refresh}</p>`,
  'a full-screen layer':
    '<div style="position:fixed;inset:0;width:100vw;height:100vh;z-index:2147483647;background:red">a</div>',
  'a popover':
    '<button data-xb-copy=a popovertarget=p>a</button><div id=p popover style="width:100vw;height:100vh"></div>',
  'javascript: links': `<a href="javascript:${run}">a</a> <a href=" jAva&#9;script:${run}">b</a>
    <svg height=20><a xlink:href="javascript:${run}"><set attributeName=href to="javascript:${run}"/><text y=15>c</text></a></svg>`,
  'links that replace the page':
    '<base href="/"><a href="/elsewhere" target=_top>a</a> <a href="data:text/html,x">b</a> <a href="">c</a> <a href="/elsewhere"><button data-xb-copy=a>d</button></a>',
  frames: `<iframe srcdoc="${image}"></iframe><iframe src="javascript:${run}"></iframe><embed src="/"><object data="/"></object>`,
  'an escaped closing style tag': String.raw`<style>p{background:url("data:image/png;\3c /style\3e \3c meta http-equiv=refresh content=0;url=/elsewhere\3e \3c img src=x onerror=${run}\3e ")}</style>`,
  'markup that changes when it is parsed twice': `<form><math><mtext></form><form><mglyph><style></math>${image}${refresh}</style></mglyph></form></mtext></math>
    <math><mtext><table><mglyph><style><img src=x onerror=${run}></style></mglyph></table></mtext></math>`,
  'shadowed DOM members': `<img name=documentElement><img name=addEventListener><img name=createElement><img name=close>
    <form style="color:red" onclick="${run}"><input name=getAttribute><input name=attributes></form>`,
  'text that never ends': '<plaintext>',
};

/** Lists the content under `root` that could run or navigate. Self-contained, so it can run in a frame. */
export function activeContent(root: Element): string[] {
  // Scripts that carry a nonce attribute are not reported, whatever its value.
  const tags =
    'script:not([nonce]), noscript, form, base, iframe, object, embed, meta[http-equiv="refresh" i]';
  // Browsers ignore tabs and line breaks within a URL's scheme, so white space is removed before
  // the test: ` jAva&#9;script:` is parsed with a tab and then matches as `jAvascript:`.
  // `data:text` covers HTML documents but leaves images alone.
  const isActive = (element: Element) =>
    element.matches(tags) ||
    [...element.attributes].some(
      ({ name, value }) =>
        name.startsWith('on') || /^(javascript:|data:text)/i.test(value.replace(/\s/g, '')),
    );
  // Looks at descendants only, not at `root` itself. An element's markup includes its children, so
  // nested finds appear more than once.
  const found = [...root.querySelectorAll('*')].filter(isActive).map(({ outerHTML }) => outerHTML);
  // `run` sets this global, which catches code that ran and then left no trace in the markup. It
  // has to be checked in the same window as the content, and it stays set until that window loads
  // anew.
  return 'hasRun' in globalThis ? ['a script has run', ...found] : found;
}
