/*
 * Feeds rows of raw addresses to the four address functions and compares the exact results. A
 * refused link gives null and a refused source set candidate disappears, but in CSS the address
 * becomes about:blank, so the url() or import around it remains.
 */
import { expect, test } from 'vitest';
import { resolveLink, resolveTutorialLink, rewriteCss, rewriteSrcset } from './addresses.ts';

const base = 'https://site.test/app/';

// The URL parser drops the tab, so "java\tscript:" is still read as a script scheme and refused. A
// relative link needs an http(s) base: with null it cannot be parsed, and with a file: base it
// resolves to a file: URL.
test.each([
  [' guide.html ', base, 'https://site.test/app/guide.html'],
  ['//other.test/a', base, 'https://other.test/a'],
  ['http://other.test/#/docs/1', null, 'http://other.test/#/docs/1'],
  ['mailto:a@site.test', null, 'mailto:a@site.test'],
  ['tel:123', base, 'tel:123'],
  [' #top ', base, null],
  ['JavaScript:alert(1)', base, null],
  ['java\tscript:alert(1)', base, null],
  ['about:blank', base, null],
  ['ftp://site.test/a', base, null],
  ['guide.html', null, null],
  ['guide.html', 'file:///home/', null],
  [null, base, null],
])('the link %j with the base %s opens %s', (link, from, expected) => {
  expect(resolveTutorialLink(link, from)).toBe(expected);
});

// "#top" stays an anchor, but "#/docs/2" is a route and is resolved against the base.
test.each([
  ['#top', '#top'],
  ['#/docs/2', 'https://site.test/app/#/docs/2'],
  ['tel:123', 'tel:123'],
  ['https://user@site.test/', null],
  ['data:image/png;base64,AA', null],
  ['\u0001 ', null],
])('in a tutorial the link %j becomes %s', (link, expected) => {
  expect(resolveLink(link, base)).toBe(expected);
});

// Commas inside "b,c.png" belong to the URL; those after "a.png" end its candidate.
test.each([
  ['a.png 1x,b.png  2x ', `${base}a.png 1x, ${base}b.png 2x`],
  [', a.png,, b,c.png 640w', `${base}a.png, ${base}b,c.png 640w`],
  ['data:image/png;base64,AA 1x, javascript:a 2x', 'data:image/png;base64,AA 1x'],
  ['data:image/svg+xml,a', ''],
])('the source set %j becomes %j', (srcset, expected) => {
  expect(rewriteSrcset(srcset, base)).toBe(expected);
});

// Code zero, a lone surrogate and a code above 10ffff each decode to U+FFFD, hence three times
// %EF%BF%BD.
test.each([
  ["a:URL( 'my file).png' ) b", `a:url("${base}my%20file).png") b`],
  [String.raw`url( \61 \).png )`, `url("${base}a).png")`],
  [String.raw`url(\0 \d800 \110000 )`, `url("${base}${'%EF%BF%BD'.repeat(3)}")`],
  ['url(#clip)', 'url("#clip")'],
  ['url("javascript:a")', 'url("about:blank")'],
  [`@IMPORT 'a.css' print;`, `@import url("${base}a.css") print;`],
  ['@import "data:font/ttf,a";', '@import url("about:blank");'],
  [String.raw`url('data:image/png;"\\')`, String.raw`url("data:image/png;\"\\")`],
  [String.raw`url("data:image/png;\3c /style>")`, String.raw`url("data:image/png;\3c /style>")`],
  ['@media (width <= 600px) {}', '@media (width <= 600px) {}'],
])('the CSS %s becomes %s', (css, expected) => {
  expect(rewriteCss(css, base)).toBe(expected);
});
