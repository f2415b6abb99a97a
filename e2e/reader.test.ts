/*
 * Opens tutorials in a real browser and works inside the frame that displays them. `start` gives
 * each test a panel that supplies the tutorials, a host set up for that panel, and a page on it;
 * `readerOf` then finds the frame on top. The first tests are about what a reader can do with a
 * tutorial: images, copying, jumps and fonts. The later ones feed it hostile content and check
 * each barrier separately, by switching off or leaving out the others.
 */
import type { Frame, Page } from 'playwright-core';
import { afterAll, expect, onTestFinished, test } from 'vitest';
import { closeBrowser, newContext } from '../testing/open-page.ts';
import { activeContent, hostileHtml } from '../testing/panel/hostile-html.ts';
import { openTutorial, openTutorialList } from '../testing/panel/open-tutorials.ts';
import { startPanel } from '../testing/panel/start-panel.ts';
import { startHost } from '../testing/start-host.ts';

afterAll(closeBrowser);

async function start(options?: { bypassCSP?: boolean; hasClock?: boolean }) {
  const panel = await startPanel();
  const host = await startHost({ brand: panel.brand });
  const context = await newContext(options);
  // Stopped in the reverse order of dependence, so that the page never outlives its host, nor the
  // host its panel.
  onTestFinished(async () => {
    await context.close();
    await host.stop();
    await panel.stop();
  });
  const page = await context.newPage();
  await page.goto(host.address);
  return { panel, host, page };
}

/** The topmost reader, once it is ready. */
async function readerOf(page: Page): Promise<Frame> {
  // Readers stack when a tutorial links to another. The ones below are inert, or inside something
  // inert, and the selector passes over both.
  const frame = await page.waitForSelector('iframe:not([inert], [inert] *)');
  return (await frame.contentFrame())!;
}

test('a tutorial shows and zooms its image, copies a command and jumps to another tutorial', async () => {
  const { page } = await start({ hasClock: true });
  await openTutorialList(page);
  // Taken after the list has opened, so the comparison at the end covers the tutorial, the jump
  // and the way back: none of them may leave an entry behind.
  const historyLength = await page.evaluate(() => history.length);
  await openTutorial(page);
  const reader = await readerOf(page);

  await reader.getByRole('button', { name: '复制命令' }).click();
  // Granted only after the click, as the permission is for the test's own reading. Copying has to
  // work without it.
  await page.context().grantPermissions(['clipboard-read']);
  await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toMatch(/^curl -x /);

  const image = reader.getByAltText('应用、线路、网站');
  await expect.poll(() => image.evaluate((it: HTMLImageElement) => it.naturalWidth)).toBe(600);
  // The viewer's shadow root is closed, to tests too.
  await reader.evaluate(() => {
    // The replacement affects only shadow roots attached from now on, so it must be in place
    // before the click that opens the viewer.
    const attach = Reflect.get(Element.prototype, 'attachShadow');
    // A `function`, because `this` has to be the element that gets the shadow root.
    Element.prototype.attachShadow = function () {
      return attach.call(this, { mode: 'open' });
    };
  });
  await image.click();
  const preview = reader.getByAltText('教程图片预览');
  const width = () => preview.evaluate((it) => it.clientWidth);
  await expect.poll(width).toBe(390);
  // One step enlarges by half, from 390 to 585 pixels, and the double click returns to the initial
  // width.
  await reader.getByRole('button', { name: '放大图片' }).click();
  expect(await width()).toBe(585);
  await preview.dblclick();
  expect(await width()).toBe(390);
  await page.keyboard.press('Escape');
  await preview.waitFor({ state: 'detached' });

  // A jump within half a second of opening the page counts as a double tap.
  await page.clock.fastForward(1000);
  await reader.getByText('无法连接').dispatchEvent('click');
  // The page itself, the first reader and the one opened by the jump. After Escape two are left,
  // so the key closes only the topmost.
  await expect.poll(() => page.frames().length).toBe(3);
  await (await readerOf(page)).getByText('无法连接时').click();
  // Not awaited: the reader disappears with this key, and sometimes takes the browser's confirmation with it.
  page.keyboard.press('Escape').catch(() => {});
  await expect.poll(() => page.frames().length).toBe(2);
  expect(await page.evaluate(() => history.length)).toBe(historyLength);
});

test('a style sheet that never responds holds up nothing, and the text of a copy button arrives unchanged', async () => {
  const { page, panel } = await start();
  // Contains the ends of a style element, a CDATA section and a comment, and a percent sequence
  // that would shrink to "100%" if it were decoded once too often.
  const text = '</style> ]> --> 100%25';
  panel.fail('/silent.css', 'silent');
  // The silent sheet is requested both by a link and by an import, since either can delay
  // rendering. Inside the attribute, `&lt;` is turned back into "<" by the HTML parser.
  panel.data.articles[0]!.body = `<link rel="stylesheet" href="/silent.css"><style>@import "/silent.css";</style>
    <h1>第一步</h1><button onclick="copy('${text.replaceAll('<', '&lt;')}')">复制</button>`;
  await openTutorialList(page);
  await openTutorial(page);
  const reader = await readerOf(page);
  await reader.getByRole('heading', { name: '第一步' }).waitFor();
  await reader.getByRole('button', { name: '复制' }).click();
  await page.context().grantPermissions(['clipboard-read']);
  await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toBe(text);
});

test('the reader can load the bundled Chinese font from inside its sandbox', async () => {
  const { page } = await start();
  await openTutorialList(page);
  await openTutorial(page);
  const reader = await readerOf(page);
  const families = await reader.evaluate(async () => {
    // `load` fetches the faces needed for these characters in the font that the body really uses,
    // so a font blocked by the sandbox could not pass as a mere fallback.
    const faces = await document.fonts.load(getComputedStyle(document.body).font, '教程');
    return faces.map(({ family }) => family);
  });
  expect(families.join()).toContain('Noto Sans SC');
});

test('even without any content policy, a hostile tutorial neither runs nor navigates', async () => {
  // With `bypassCSP` the browser ignores the content policies, so the remaining barriers have to
  // be enough.
  const { page, panel, host } = await start({ bypassCSP: true });
  await openTutorialList(page);
  await openTutorial(page);
  for (const [name, html] of Object.entries(hostileHtml)) {
    panel.data.articles[0]!.body = `<h1>${name}</h1>${html}`;
    await page.getByRole('button', { name: '刷新教程' }).click();
    // The name is in the heading, so its appearance proves that the refresh has replaced the
    // previous sample.
    await page.frameLocator('iframe').getByRole('heading', { name }).waitFor();
    const reader = await readerOf(page);
    const body = reader.locator('body');
    // Clicks everything to set off links and handlers. Images are left out, since a click on one
    // opens the preview.
    await body.evaluate((root) => {
      for (const element of root.querySelectorAll(':not(img)'))
        element.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }));
    });
    expect(await reader.locator('html').evaluate(activeContent), name).toEqual([]);
    // Exactly the page and its reader, both at their own address: nothing has navigated and no
    // further frame has appeared.
    expect(page.frames().map((frame) => frame.url())).toEqual([
      `${host.address}/`,
      `${host.address}/reader.html`,
    ]);
  }
  expect(panel.received('/elsewhere')).toEqual([]);
});

test("a script that did run in the reader would reach neither the app nor the host's token", async () => {
  const { page, panel, host } = await start();
  // No sandbox attribute and no policy of the document's own: what holds here is the host's policy alone.
  const attempts = {
    page: 'parent.document.title',
    storage: 'localStorage.length',
    facts: `fetch('/facts.json', { mode: 'no-cors' })`,
    network: `fetch('${panel.url}/leak', { mode: 'no-cors' })`,
    bridge: `new Promise((onopen, onerror) => Object.assign(new WebSocket('${host.address.replace('http', 'ws')}/?token=${host.facts.token}'), { onopen, onerror }))`,
    script: `new Promise((onload, onerror) => document.head.append(Object.assign(document.createElement('script'), { src: '/facts.json', onload, onerror })))`,
    popup: `open('/').closed`,
    navigation: `top.location = '${panel.url}/leak'`,
  };
  // The async wrapper turns a thrown error into a rejection as well. A success yields its name and
  // a failure an empty array, which `flat` removes: `['page', [], []]` becomes `['page']`.
  const calls = Object.entries(attempts).map(
    ([name, code]) => `(async () => ${code})().then(() => '${name}', () => [])`,
  );
  const hostile = `<script>Promise.all([${calls.join()}]).then((names) => parent.postMessage(names.flat(), '*'))</script>`;
  const succeeded = await page.evaluate(
    (html) =>
      new Promise((resolve) => {
        const frame = Object.assign(document.createElement('iframe'), { src: '/reader.html' });
        // The reader first announces that it is waiting and gets the HTML in reply; the next
        // message is the script's list. An empty list has no first item and resolves too. As that
        // message is sent by the script itself, an empty result also proves that it ran.
        addEventListener('message', ({ data }) =>
          data[0] === 'waiting' ? frame.contentWindow!.postMessage(html, '*') : resolve(data),
        );
        document.body.append(frame);
      }),
    hostile,
  );
  expect(succeeded).toEqual([]);
  expect(panel.received('/leak')).toEqual([]);
});

test('a reader that cannot be loaded says so, and a retry loads it', async () => {
  const { page } = await start({ hasClock: true });
  // Only the first request fails, so the retry gets through.
  await page.route('**/reader.html', (route) => route.abort(), { times: 1 });
  await openTutorialList(page);
  await openTutorial(page);
  await expect
    .poll(async () => {
      // The page's clock stands under the test's control, so each round moves it on until the
      // alert appears, however long the reader is given to load.
      await page.clock.fastForward(500);
      return page.getByRole('alert').allTextContents();
    })
    .toEqual(['教程加载失败，请重试。']);
  await page.getByRole('button', { name: '重试' }).click();
  await (await readerOf(page)).getByText('三步连接').waitFor();
});
