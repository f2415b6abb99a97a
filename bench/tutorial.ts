/** Opening a tutorial of 200 KB in the real page, with animations on. */
import type { Page } from 'playwright-core';
import { closeBrowser, openPage } from '../testing/open-page.ts';
import { openTutorial, openTutorialList } from '../testing/panel/open-tutorials.ts';
import { startPanel } from '../testing/panel/start-panel.ts';
import { startHost } from '../testing/start-host.ts';
import { median, type Figure } from './figure.ts';

const section = (number: number) => `<h2 id="step-${number}">第 ${number} 步：导入订阅并连接</h2>
<p style="margin: 8px 0">打开应用后<b>登录账号</b>，在首页点击圆形按钮。如果无法连接，请在「节点」中测速，并换一条线路。</p>
<ul><li>确认套餐没有过期</li><li>查看<a href="/help/${number}">常见问题</a></li></ul>
<img src="/images/connect.svg" alt="示意图" width="600" height="160">
<pre><code>curl http://sample.test/${number}</code></pre><button onclick="copy('curl ${number}')">复制</button>`;

/**
 * Adds whole sections until the UTF-8 size reaches `bytes`, so the result overshoots by up to one
 * section. `html.length` would undercount, because each Chinese character is one unit there but
 * three bytes in UTF-8.
 */
function article(bytes: number): string {
  let html = '';
  for (let number = 1; Buffer.byteLength(html) < bytes; number++) html += section(number);
  return html;
}

export async function tutorialFigures(): Promise<Figure[]> {
  const panel = await startPanel();
  const host = await startHost({ brand: panel.brand });
  panel.data.articles[0]!.body = article(200 * 1024);
  try {
    const page = await openPage(host.address);
    await openTutorialList(page);
    await page.emulateMedia({ reducedMotion: 'no-preference' });
    // An init script runs only in documents created from now on, which includes the reader's
    // iframe. The page itself is already loaded, so `longestFrames` starts its watcher separately.
    await page.addInitScript(watchFrames);
    const runs = [];
    // The runs share one page and must not overlap. Run 0 is the only one that opens a tutorial
    // for the first time, so it is also reported by itself.
    for (let run = 0; run < 5; run++) runs.push(await longestFrames(page));
    return [
      {
        name: 'longest frame while a tutorial of 200 KB opens, in ms',
        value: median(runs.map(({ app }) => app)),
        bound: 100,
      },
      { name: 'the same on first open, which also loads the code', value: runs[0]!.app },
      { name: "the same in the reader's frame", value: median(runs.map(({ reader }) => reader)), bound: 100 },
    ];
  } finally {
    await closeBrowser();
    await host.stop();
    await panel.stop();
  }
}

declare const stopWatching: () => Promise<number>;

/** Runs in the browser. `stopWatching` waits half a second for late work, and returns the longest frame. */
function watchFrames(): void {
  // Keeps the loop in `watch` going until `stopWatching` sets a real deadline.
  let end = Infinity;
  async function watch() {
    let longest = 0;
    for (let last = performance.now(); last < end; last = performance.now()) {
      await new Promise(requestAnimationFrame);
      longest = Math.max(longest, performance.now() - last);
    }
    return longest;
  }
  const longest = watch();
  // Moves the deadline from infinity to 500 ms ahead, then returns the promise of the loop already
  // running, which resolves after the first frame past that deadline.
  Object.assign(globalThis, { stopWatching: () => ((end = performance.now() + 500), longest) });
}

async function longestFrames(page: Page) {
  // Each run installs a new watcher that starts from zero, replacing the global one whose loop has
  // ended.
  await page.evaluate(watchFrames);
  await openTutorial(page);
  await page.waitForFunction(() => document.querySelector('iframe:not([inert])') !== null);
  // The main frame comes first and the reader's iframe second. Both are stopped together, so their
  // half seconds of waiting overlap.
  const [app, reader] = await Promise.all(page.frames().map((frame) => frame.evaluate(() => stopWatching())));
  await page.keyboard.press('Escape');
  // If the old iframe were still attached, the next run's wait for a reader could match it before
  // the new tutorial had opened.
  await page.locator('iframe').waitFor({ state: 'detached' });
  return { app: app!, reader: reader! };
}
