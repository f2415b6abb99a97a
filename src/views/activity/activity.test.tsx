/*
 * Runs the request and log pages in a real browser, with a component host that is connected once
 * for all tests. Each test puts items into a Jotai store through the same `add` atoms, renders a
 * page on that store, and then acts through visible labels as a user would. They cover following
 * and keeping the scroll position, filtering by chips, the detail rows, and the exported text.
 * Lists are throttled and scrolling takes time, so the checks on the page poll until they hold.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { fromSeconds } from '../../../values/time.ts';
import { newStore } from '../../common/atoms.ts';
import { connectComponentHost } from '../../../testing/component-host.ts';
import { Metadata, TrackerInfo } from '../../models/connections.ts';
import { Log } from '../../models/log.ts';
import { picker } from '../../native/picker.ts';
import { Logs, Requests } from '../../providers/activity.ts';
import { showPage } from '../../../testing/show-page.tsx';
import { LogsView } from './LogsView.tsx';
import { RequestsView } from './RequestsView.tsx';

let host: Awaited<ReturnType<typeof connectComponentHost>>;
// `void` discards the assigned host, because Vitest would take a function returned from this hook
// for a cleanup.
beforeAll(async () => void (host = await connectComponentHost()));
afterAll(() => host.stop());

/**
 * Without `exact`, names match by substring, and `Line` would also find `Delete: Line`.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });

const request = (number: number, chains = ['Line', 'Group']) =>
  TrackerInfo({
    id: String(number),
    start: fromSeconds(1_700_000_000),
    metadata: Metadata({ network: 'tcp', host: `site${number}.test`, destinationPort: '443', uid: 10 }),
    chains,
    rule: 'MATCH',
    rulePayload: '',
  });
/**
 * Numbers run from `from` up to but not including `from + count`: `requests(1000, 300)` gives 1000
 * to 1299.
 */
const requests = (from: number, count: number) =>
  Array.from({ length: count }, (_, index) => request(from + index));

test('the list follows the newest request until the user scrolls, and then keeps its position', async () => {
  const { store } = await showPage(<RequestsView />);
  await expect.element(page.getByText('No Requests yet')).toBeVisible();
  // The page is already showing its empty state here, so this also covers the change from no items
  // to a followed list.
  store.set(Requests.add, ...requests(0, 1000));
  await expect.element(page.getByText('tcp://site999.test:443')).toBeInViewport();
  store.set(Requests.add, ...requests(1000, 300));
  await expect.element(page.getByText('tcp://site1299.test:443')).toBeInViewport();

  const newest = button('tcp://site1299.test:443');
  // The scrolling element is the parent of the `ul`, and its `scrollTop` is checked below.
  const list = newest.element().closest('ul')!.parentElement!;
  await userEvent.wheel(newest, { delta: { y: 600 } });
  // Waits until the wheel movement has ended. A position measured earlier would still be changing.
  await expect.poll(() => list.scrollTop).toBe(600);
  // Six places below the newest, 1299, so it's still on screen after scrolling by 600 pixels.
  const read = page.getByText('tcp://site1293.test:443');
  const topOfRead = () => read.element().getBoundingClientRect().top;
  const top = topOfRead();
  store.set(Requests.add, ...requests(1300, 50));
  // The new rows go in above the one being read, so the offset must grow for that row to stay put.
  // From 600 to over 5000 is more than 4400 pixels for 50 rows, or over 88 each.
  await expect.poll(() => list.scrollTop).toBeGreaterThan(5000);
  // A precision of 0 digits allows a shift of less than half a pixel.
  await expect.poll(topOfRead).toBeCloseTo(top, 0);

  // The button has this label only while following is off, so finding it also shows that the
  // scrolling stopped it.
  await button('Follow the newest').click();
  await expect.element(page.getByText('tcp://site1349.test:443')).toBeInViewport();
});

test('requests are filtered by chain and show their details', async () => {
  const store = newStore();
  // Only the first request has `Line` among its chains, so the keyword must hide the second.
  store.set(Requests.add, request(1), request(2, ['Other']));
  await showPage(<RequestsView />, { store });
  await button('Line').click();
  await expect.element(page.getByText('tcp://site2.test:443')).not.toBeInTheDocument();
  await button('Delete: Line').click();
  await expect.element(page.getByText('tcp://site2.test:443')).toBeVisible();

  await button('tcp://site1.test:443').click();
  const rows = page.getByRole('definition');
  await expect.element(rows.first()).toBeVisible();
  // Pairs each `dd` with the `dt` before it, to compare label and value together.
  const shown = rows
    .elements()
    .map((row) => `${row.previousElementSibling!.textContent}: ${row.textContent}`);
  // The slice skips the creation time, the first row. Source and destination are missing from the
  // list because there are no addresses, although a destination port is set. `LineGroup` is the
  // text of two chips without a space between them.
  expect(shown.slice(1)).toEqual([
    'Process: (10)',
    'Network type: tcp',
    'Rule: MATCH',
    'Host: site1.test',
    'Upload: 0B',
    'Download: 0B',
    'Proxy chains: LineGroup',
  ]);
});

test('the log export includes lines hidden by a filter', async () => {
  const store = newStore();
  const dateTime = '2025-03-04 05:06:07';
  // `dateTime` is overwritten with a fixed value so that the exported text can be compared
  // exactly. The first line keeps the default level, `info`.
  store.set(
    Logs.add,
    { ...Log({ payload: 'first' }), dateTime },
    { ...Log({ payload: 'second', logLevel: 'error' }), dateTime },
  );
  await showPage(<LogsView />, { store });
  await button('error').click();
  await expect.element(page.getByText('first')).not.toBeInTheDocument();
  // The spy still calls the real method, so the success message below depends on a path coming
  // back from the host.
  const saveFile = vi.spyOn(picker, 'saveFile');
  await button('Export logs').click();
  await expect.element(page.getByText('Export Success')).toBeVisible();
  expect(saveFile).toHaveBeenCalledWith(
    expect.stringMatching(/^Lumvane_\d{4}-\d\d-\d\d\.log$/),
    'Log(logLevel: LogLevel.info, payload: first, dateTime: 2025-03-04 05:06:07)\n' +
      'Log(logLevel: LogLevel.error, payload: second, dateTime: 2025-03-04 05:06:07)',
  );
});
