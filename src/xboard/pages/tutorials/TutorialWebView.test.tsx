/*
 * Renders the reader in a real browser and plays the part of its frame by dispatching message
 * events on the window. The clipboard and the native bridge are replaced by recorders that write
 * each effect as a string into one list, so a test can compare both the reply and what was done.
 * One test runs a table of requests through the reader; the other follows a frame through timeout,
 * retry and readiness.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { bridge } from '../../../../bridge/client.ts';
import { hostForEachTest } from '../../../../testing/component-host.ts';
import { showPage } from '../../../../testing/show-page.tsx';
import { readyMarker } from '../../html/tutorial-script.ts';
import { TutorialWebView } from './TutorialWebView.tsx';

const site = 'https://site.test/app/';
const frame = () => page.getByTitle('教程内容').element() as HTMLIFrameElement;

hostForEachTest();
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** The document has no script, so it never becomes ready by itself. Returns what the reader has done. */
async function showReader(): Promise<string[]> {
  const effects: string[] = [];
  // `push` returns the new length, 1 after the first effect, so the comparison yields true. The
  // mocked bridge and the tutorial callback thus report success.
  const record = (effect: string) => effects.push(effect) > 0;
  vi.spyOn(navigator.clipboard, 'writeText').mockImplementation(async (text) => void record(`copy ${text}`));
  vi.spyOn(bridge, 'call').mockImplementation(async (...[name, url]) => record(`${name} ${url as string}`));
  await showPage(
    <TutorialWebView
      html="<p>Text</p>"
      baseUrl={site}
      pageUrl={`${site}#/docs/1`}
      onOpenTutorial={async (id) => record(`tutorial ${id}`)}
    />,
  );
  // `element()` throws while there is no match, so this waits until the frame is in the page.
  await vi.waitFor(frame);
  return effects;
}

/**
 * The reader answers through `port2`, and the promise resolves with what arrives at `port1`.
 * Progress messages and messages from a foreign source get no answer, so their promise stays
 * pending and callers must not await it.
 */
function send(data: unknown[], source = frame().contentWindow): Promise<unknown> {
  const { port1, port2 } = new MessageChannel();
  dispatchEvent(new MessageEvent('message', { data, source, ports: [port2] }));
  return new Promise((resolve) => (port1.onmessage = (reply) => resolve(reply.data)));
}

test('the reader copies and opens what its document asks for, and rejects malformed requests', async () => {
  const effects = await showReader();
  const external = (url: string): [unknown[], string] => [['tutorialLink', url], `phone.open ${url}`];
  // A case without an effect must be refused. Among the ids, 0 is below the valid range, `12a`
  // does not match the digits-only pattern, and 9223372036854775808 is 2 to the power of 63, one
  // above the largest accepted id; such links open outside the app instead.
  const cases: [request: unknown[], effect?: string][] = [
    [['tutorialCopy', 'a'], 'copy a'],
    [['tutorialCopy', 'a', 'b']],
    [['tutorialCopy', 1]],
    [['other', 'a']],
    [['tutorialLink', 'https://site.test/#/docs/12'], 'tutorial 12'],
    [['tutorialLink', 'a.html'], `phone.open ${site}a.html`],
    external('https://other.test/#/docs/12'),
    external('http://site.test/#/docs/12'),
    external('https://site.test:444/#/docs/12'),
    ...['0', '12a', '9223372036854775808'].map((id) => external(`${site}#/docs/${id}`)),
    [['tutorialLink', 'https://user@site.test/']],
    [['tutorialLink', 'javascript:a']],
  ];
  for (const [request, effect] of cases) {
    expect(await send(request), String(request)).toBe(effect !== undefined);
    // `splice(0)` also empties the list, so each case sees only its own effects.
    expect(effects.splice(0)).toEqual(effect ? [effect] : []);
  }
  vi.mocked(navigator.clipboard).writeText.mockRejectedValueOnce(new Error('Denied'));
  expect(await send(['tutorialCopy', 'a'])).toBe(false);
});

test('after a timeout the user can retry or go to the browser, and the old frame is ignored', async () => {
  // The fake clock has to be in place before the reader mounts, because its timeouts start then.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const effects = await showReader();
  // Kept before the retry, which mounts a new frame with another window.
  const oldFrame = frame().contentWindow;
  // This moves the reader past the stage in which the two-second greeting timeout runs, so the
  // 20-second one is what expires.
  void send(['waiting']);
  await vi.waitFor(() => {
    vi.advanceTimersByTime(20_000);
    page.getByText('教程阅读器加载超时，请重试。').element();
  });
  await page.getByRole('button', { name: '在浏览器中查看' }).click();
  await page.getByRole('button', { name: '重试' }).click();
  // Neither source is the current frame's window, so the copy requests must leave no trace in the
  // effects.
  for (const source of [oldFrame, window]) void send(['tutorialCopy', 'a'], source);
  expect(effects).toEqual([`phone.open ${site}#/docs/1`]);

  void send([readyMarker]);
  await expect.element(page.getByRole('progressbar')).not.toBeInTheDocument();
  // Once the document is ready no timeout may still be running: another 20 seconds must not bring
  // up the error.
  await vi.advanceTimersByTimeAsync(20_000);
  expect(page.getByRole('alert').query()).toBeNull();
});
