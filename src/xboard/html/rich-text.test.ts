/*
 * Compares the plain text and the cleaned HTML of small samples with exact strings, then times
 * these functions and two address rewriters on huge unclosed input.
 */
import { expect, test } from 'vitest';
import { rewriteCss, rewriteSrcset } from './addresses.ts';
import { cleanRichHtml, htmlToPlainText } from './rich-text.ts';

// "&amp;" is decoded before "&quot;", so "&amp;quot;" ends as a quotation mark. 1114112 is one
// above the highest code point, so that reference stays as written.
test.each([
  ['<p>A </p><P>  B</P>', 'A\n  B'],
  ['<link rel="a"><ul><li class="a">x</li><li>y</li></ul>', '• x\n• y'],
  ['a<br><BR/>< br /><br>b', 'a\n\nb'],
  ['&lt;b&gt;&nbsp;&amp;quot;&#39; 1 < 2', `<b> "' 1 < 2`],
  ['&#9731;&#x1F389;&#xZZ;&#1114112;', '☃🎉&#xZZ;&#1114112;'],
])('the plain text of %j is %j', (html, expected) => {
  expect(htmlToPlainText(html)).toBe(expected);
});

// An opening "{{" without its "}}" is kept, and "header" is not mistaken for "head".
test.each([
  ['<head><title>t</title></head><body id="a"> <style>p{}</style>a<!-- b --><script>c</script></body>d', 'a'],
  ['<header>a</header><head>b</head>', '<header>a</header>'],
  ['<p style="color:red;font-weight:bold">', '<p style="font-weight:bold">'],
  ['<p STYLE = " Color : red; ">', '<p >'],
  ['<p style="color:#fff;background:#000">', '<p style="color:#fff;background:#000">'],
  ['<p style="border-color: var(--a);top:0">{{ name }}a {{ b } }', '<p style="top:0">a {{ b } }'],
])('%j is cleaned to %j', (html, expected) => {
  expect(cleanRichHtml(html)).toBe(expected);
});

// The time limit covers all eleven calls together. A pattern that fails only at the end of the
// text, once for each delimiter, would exceed it.
test('a megabyte of unclosed delimiters does not freeze the page', () => {
  const flood = (unit: string) => `<br${unit.repeat(1_000_000 / unit.length)}`;
  const start = performance.now();
  for (const unit of ['<', '<li ', ' ']) htmlToPlainText(flood(unit));
  for (const unit of ['<body ', '<style ', '<!--', '{{', 'a', 'a:var(']) cleanRichHtml(flood(unit));
  rewriteCss(flood('url('), 'https://site.test/');
  rewriteSrcset(flood(','), 'https://site.test/');
  // Quadratic time would be minutes for each of them.
  expect(performance.now() - start).toBeLessThan(30_000);
});
