/*
 * Checks what `XbHtml` makes of HTML from the panel, on its own and inside three places that show
 * such text. Each test starts a component panel and renders with its store, because relative links
 * and images resolve against that panel's address. Spies on the bridge reveal which links are
 * opened and which images are fetched.
 */
import type { ReactNode } from 'react';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { cleanup } from 'vitest-browser-react';
import { page } from 'vitest/browser';
import { bridge } from '../../../bridge/client.ts';
import { startComponentPanel } from '../../../testing/panel/component-panel.ts';
import { activeContent, hostileHtml } from '../../../testing/panel/hostile-html.ts';
import { showXbPage } from '../../../testing/panel/show-xb-page.tsx';
import { now } from '../../../values/time.ts';
import { buildTutorialHtml } from '../html/tutorial-page.ts';
import { NoticeSheet } from '../pages/notices/NoticeSheet.tsx';
import { PlanDetailPage } from '../pages/plans/PlanDetailPage.tsx';
import { TutorialHtmlFallback } from '../pages/tutorials/TutorialHtmlFallback.tsx';
import { XbHtml } from './XbHtml.tsx';
import css from './XbHtml.module.css';

// The spies sit on the shared `bridge` object and would otherwise carry over into the next test.
afterEach(() => vi.restoreAllMocks());

/**
 * Builds the content of each place from a piece of HTML. The keys also serve as the test names, so
 * a new entry is tested without further changes.
 */
const places: Record<string, (html: string, baseUrl: string) => Promise<ReactNode>> = {
  'a plan text': async (description) => (
    <PlanDetailPage plan={{ id: 1n, name: 'Plan', description, transferEnableGb: 1, prices: [] }} />
  ),
  'a notice': async (content) => (
    <NoticeSheet notices={[{ id: 1n, title: 'Notice', content, createdAt: now(), updatedAt: 0 }]} />
  ),
  'the tutorial fallback': async (article, baseUrl) => (
    <TutorialHtmlFallback
      html={await buildTutorialHtml(article, baseUrl, { isDark: false, textScale: 1 })}
      baseUrl={baseUrl}
    />
  ),
};

/** Records each attempt to leave the page, and cancels it. */
function watchNavigations(): string[] {
  const attempts: string[] = [];
  // Cancelling matters as much as recording: a navigation that went through would unload the page
  // that runs the test.
  const onNavigate = (event: NavigateEvent) => {
    attempts.push(event.destination.url);
    event.preventDefault();
  };
  navigation.addEventListener('navigate', onNavigate);
  onTestFinished(() => navigation.removeEventListener('navigate', onNavigate));
  return attempts;
}

// The test page has no content policy. The reader gets the same table in e2e/reader.test.ts.
test.each(Object.keys(places))(
  'in %s, hostile HTML neither runs, navigates nor covers the app',
  async (place) => {
    const { store, url } = await startComponentPanel({ email: 'anna@example.com' });
    const navigations = watchNavigations();
    for (const [name, html] of Object.entries(hostileHtml)) {
      // Removes the previous sample, so that "Start" matches one element and `querySelector` finds
      // the new box.
      await cleanup();
      await showXbPage(await places[place]!(`<p>Start</p>${html}`, url), { store });
      await expect.element(page.getByText('Start')).toBeVisible();
      const box = document.querySelector(`.${css.html}`)!;
      // Dispatched straight at each element, so that hidden or covered ones get their click too.
      for (const element of box.querySelectorAll('*'))
        element.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }));
      expect(activeContent(box), name).toEqual([]);
      expect(navigations, name).toEqual([]);
      const { left, top } = box.getBoundingClientRect();
      // Two points just outside the box, 2 px above its top edge and 2 px left of its left edge.
      // Content that had broken out of the box would be hit there.
      const outside = [
        document.elementFromPoint(left + 20, top - 2),
        document.elementFromPoint(left - 2, top),
      ];
      expect(
        outside.filter((element) => box.contains(element)),
        name,
      ).toEqual([]);
    }
  },
);

test('links open outside the app, resolved against the API endpoint; refused ones are plain text', async () => {
  const { store, url } = await startComponentPanel();
  const call = vi.spyOn(bridge, 'call');
  await showXbPage(<XbHtml html='<a href="#">Top</a> <a href="/help"><b>Help</b></a>' />, { store });
  await page.getByText('Top').click();
  // The locator needs exactly one link, so this also proves that "Top", whose `#` was refused, is
  // no longer one.
  await page.getByRole('link').click();
  expect(call.mock.calls.filter(([name]) => name === 'phone.open')).toEqual([['phone.open', `${url}/help`]]);
});

// 100,000 nested, unclosed tags. The text has to survive, and not a single `<b>` may remain.
test('a text that would freeze the sanitizer is shown without its markup', async () => {
  const { store } = await startComponentPanel();
  await showXbPage(<XbHtml html={`${'<b>'.repeat(100_000)}Text`} />, { store });
  await expect.element(page.getByText('Text')).toBeVisible();
  expect(document.querySelector(`.${css.html}`)!.innerHTML).toBe('Text');
});

test('images are downloaded through the bridge, and nothing else is loaded', async () => {
  const { store, onPanel } = await startComponentPanel({
    prepare: (panel) => panel.respond('/text.png', 200, 'Not an image'),
  });
  const fetch = vi.spyOn(bridge, 'fetch');
  // The first two images have no usable address, so only the other three reach `fetch`. The styles
  // and `srcset` name further files in several spellings; `\75rl` is `url` with its first letter
  // as a CSS escape.
  const html = `<img><img src="javascript:a"><img src="/missing.png"><img src="/text.png">
    <img src="images/connect.svg" alt="Diagram" srcset="/a.png 2x">
    <p style="top: 0; background: url(/b.png); --a: \\75rl(/c.png); mask: var(--a)">Text</p>
    <p style="background: var(--b) url(/c.png)"></p><p style='--c: image-set("/b.png" 1x)'></p>`;
  await showXbPage(<XbHtml html={html} />, { store });
  // An image without a `data-state` counts as loaded and yields its natural width, which is 600
  // for the diagram.
  const states = () => [...document.images].map((image) => image.dataset.state ?? image.naturalWidth);
  await expect.poll(states).toEqual(['missing', 'missing', 'missing', 'broken', 600]);
  expect(fetch).toHaveBeenCalledTimes(3);
  expect(await onPanel((panel) => panel.received('/images/connect.svg').length)).toBe(1);
  expect(document.querySelector(`.${css.html}`)!.innerHTML).not.toMatch(/[abc]\.png/);
});
