import { expect, test } from 'vitest';
import { buildTutorialHtml } from './tutorial-page.ts';

const site = 'https://site.test/app/';
const rel = 'rel="noopener noreferrer"';

async function build(article: string, look = { isDark: false, textScale: 1 }) {
  return new DOMParser().parseFromString(await buildTutorialHtml(article, site, look), 'text/html');
}

test.each([
  [
    '<a href="a.html" target="_top" onclick="return JUMP( 7 );">a</a>',
    `<a href="${site}a.html" data-xb-jump="https://site.test/#/docs/7" ${rel}>a</a>`,
  ],
  ['<b onclick="jump(0)" data-xb-jump="https://other.test/" data-xb-copy="a"></b>', '<b></b>'],
  [String.raw`<b onclick="copy('abc\x41\u4e2d\'\n.')"></b>`, `<b data-xb-copy="abcA中'\n."></b>`],
  [String.raw`<b onclick="copy('a\')"></b><b onclick="copy('\x4')"></b>`, '<b></b><b></b>'],
  [`<b onclick="copy('a'); steal('b')"></b>`, '<b></b>'],
  [
    `<button onclick="other()" data-original-onclick='copy("a")'></button>`,
    '<button data-xb-copy="a" type="button"></button>',
  ],
  [
    '<iframe src="//video.test/1"><p>a</p></iframe><iframe src="javascript:a"></iframe>',
    `<a href="https://video.test/1" ${rel}>查看嵌入内容</a>`,
  ],
  [
    '<img src="data:image/png;base64,AA"><img src="data:image/svg+xml,a" loading="eager" srcset="a.png 2x">',
    `<img src="data:image/png;base64,AA" loading="lazy"><img loading="eager" srcset="${site}a.png 2x">`,
  ],
  [
    '<base href="ftp://a.test/"><base href="//cdn.test/b/#c"><video poster="a.png" onclick="jump(1)"></video>',
    '<video poster="https://cdn.test/b/a.png" data-xb-jump="https://site.test/#/docs/1"></video>',
  ],
  [
    '<h2 id="title" style="background:url(a.png)"></h2><style>/* <b> */ i{background:url(b.png)}</style>',
    `<h2 id="title" style="background:url(&quot;${site}a.png&quot;)"></h2><style>/* \\3c b> */ i{background:url("${site}b.png")}</style>`,
  ],
  [
    '<i></i><style media="screen">/* a */ @import "a.css" print; @import url(b.css); i{}</style>',
    `<i></i><style media="print" data-xb-media="screen">@import url("${site}a.css") print;</style><style media="print" data-xb-media="screen">@import url("${site}b.css");</style><style media="screen"> i{}</style>`,
  ],
  [
    '<p>a</p><link rel="Stylesheet" href="a.css"><link rel="preload" href="a.js"><meta name="Viewport" content="a">',
    `<p>a</p><link rel="Stylesheet" href="${site}a.css" data-xb-media="all" media="print">`,
  ],
])('%s becomes %s', async (article, expected) => {
  const { body } = await build(article);
  body.querySelector('script')!.remove();
  expect(body.innerHTML).toBe(expected);
});

test('the policy comes before the article and admits one script, by a new nonce each time', async () => {
  const article =
    '<html lang="en"><head><style>p{}</style><script>a</script></head><script nonce="a">b</script>';
  const [first, second] = await Promise.all([build(article), build(article)]);
  const nonces = [...first.scripts, ...second.scripts].map((script) => script.getAttribute('nonce'));
  expect(nonces).toEqual([expect.stringMatching(/^[\w-]{24}$/), expect.not.stringContaining(nonces[0]!)]);
  expect(first.querySelector('meta[http-equiv]')!.getAttribute('content')).toContain(
    `script-src 'nonce-${nonces[0]}';`,
  );
  expect(first.head.lastElementChild!.outerHTML).toBe('<style>p{}</style>');
  expect(first.documentElement.lang).toBe('en');
});

test.each([
  ['<p style="border-color: red">', 'dark'],
  ['<p style="top: 0; COLOR : #333">', 'light'],
  ['<style>p{}</style>', 'light'],
  ['<link rel="stylesheet" href="a.css">', 'light'],
])('in dark mode %s gets the %s theme', async (article, scheme) => {
  const { head } = await build(article, { isDark: true, textScale: 1 });
  expect(head.querySelector('style')!.textContent).toContain(`color-scheme: ${scheme}`);
});

test('a long article, which is handled in chunks, keeps its structure and is sanitized throughout', async () => {
  const article = (extra: string) =>
    `a<div id="b"${extra}><table><tbody>${`<tr><td${extra}>🎉 &amp;</td></tr>`.repeat(500)}</tbody></table>c</div><p${extra}>d</p>`;
  const { body } = await build(article(' unknown="a"'));
  body.querySelector('script')!.remove();
  expect(body.innerHTML).toBe(article(''));
});

test.each([
  ['50,000 attributes on one element', `<p ${Array.from({ length: 50_000 }, (_, i) => `a${i}`).join(' ')}>`],
  ['100,000 nested elements', '<b>'.repeat(100_000)],
  ['1000 imports', '<style>@import "a";</style>'.repeat(1000)],
])('an article with %s is refused at once', async (_, article) => {
  const start = performance.now();
  await expect(build(article)).rejects.toThrow(RangeError);
  expect(performance.now() - start).toBeLessThan(5000);
});

test.each(['', '<frameset><frame src="a.html"></frameset>'])('%j still gets the script', async (article) => {
  expect((await build(article)).scripts).toHaveLength(1);
});

test('a base that is not a web URL is rejected', async () => {
  await expect(buildTutorialHtml('', 'file:///', { isDark: false, textScale: 1 })).rejects.toThrow(
    'resourceBase must be an HTTP(S) resource source',
  );
});
