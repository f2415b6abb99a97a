/*
 * Runs the whole shell in a browser against a test panel and operates it by clicks, a swipe and
 * changes of the screen width. Each test starts its own panel and store, so no session or tab
 * state carries over. Most use the tabs from `testDestinations`, whose labels show how often they
 * were tapped and so reveal whether a tab kept its state. Results that arrive after a render, a
 * slide or a request are polled; a bare `expect` follows only once such a wait has settled the
 * state.
 */
import { useEffect, useState } from 'react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { startComponentPanel } from '../../../testing/panel/component-panel.ts';
import { setScreenWidth, showShell } from '../../../testing/panel/show-shell.tsx';
import { touch } from '../../../testing/touch.ts';
import { useNavigator } from '../../navigation/NavigatorView.tsx';
import type { AppUpdateModel } from '../../panelkit/api/app-version.ts';
import type { showXbUpdateDialog } from '../pages/about/open-update.tsx';
import { showXbWelcomeDialog } from '../pages/about/XbWelcomeDialog.tsx';
import { userProfileProvider } from '../panel/account-data.ts';
import { availableUpdateProvider } from '../state.ts';
import { shellDestinations } from './destinations.ts';
import type { Destination } from './tab-props.ts';

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
/**
 * Finds the item in the bar or in the rail, whichever the width shows.
 */
const tab = (name: string) => page.getByRole('navigation').getByRole('button', { name, exact: true });
const current = () => document.querySelector('nav [aria-current]')?.textContent;

/** The real home tab and settings, and between them two tabs that count taps, open a page, and fail at the second tap. */
function testDestinations() {
  // Holds the ids of the probes whose effects are live. A hidden `Activity` cleans up effects but
  // keeps state, so an id leaves the set while its tap count survives.
  const running = new Set<string>();
  const probe = (id: Destination['id'], label: string): Destination => ({
    ...shellDestinations[0]!,
    id,
    label,
    View: function Probe() {
      const navigator = useNavigator();
      const [taps, setTaps] = useState(0);
      useEffect(() => {
        running.add(id);
        return () => void running.delete(id);
      }, []);
      // Thrown while rendering, because an error boundary does not catch what a click handler
      // throws.
      if (taps === 2) throw new Error('Tapped twice');
      return (
        <>
          <button onClick={() => setTaps(taps + 1)}>{`${id} ${taps}`}</button>
          <button
            onClick={() => void navigator.push({ surface: 'page', content: 'A page' })}
          >{`${id} page`}</button>
        </>
      );
    },
  });
  const destinations = [
    shellDestinations[0]!,
    probe('nodes', '节点'),
    probe('mine', '我的'),
    shellDestinations.at(-1)!,
  ];
  return { destinations, running };
}

test('tabs start when first seen, rest while hidden, and keep their state', async () => {
  const { store } = await startComponentPanel();
  const { destinations, running } = testDestinations();
  await showShell(store, { destinations });
  // The wrappers of both probes exist by now, but their views have not been rendered.
  expect([...running]).toEqual([]);

  // Swiped, not tapped, so that the change comes through `onSwiped`.
  await touch(page.getByRole('main').element(), { from: { x: 150 }, steps: [{ x: -300 }] });
  await expect.poll(current).toBe('节点');
  await button('nodes 0').click();
  await tab('我的').click();
  // Polled because the nodes page, at index 1, stays visible until the slide has come to position
  // 2.
  await expect.poll(() => [...running]).toEqual(['mine']);
  await tab('节点').click();
  await expect.element(button('nodes 1')).toBeInViewport();
});

test('the focus follows a jump to another tab', async () => {
  const { store } = await startComponentPanel({ email: 'anna@example.com' });
  await showShell(store, testDestinations());
  await button(/未选择线路|当前分组/).click();
  // The focus lands on the page's wrapper, whose text is that of its two buttons joined.
  await expect.poll(() => document.activeElement?.textContent).toBe('nodes 0nodes page');
});

test('a tap during the slide to another tab wins', async () => {
  const { store } = await startComponentPanel();
  await showShell(store, testDestinations());
  // Any media query now answers false, one for reduced motion included, since the test needs a
  // slide to interrupt.
  const withMotion = vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: false } as MediaQueryList);
  onTestFinished(() => withMotion.mockRestore());
  const pages = page.getByRole('main').element();
  // A direct DOM click is synchronous and so falls within the first scroll event; a locator's
  // click would come later.
  const secondTap = () => (tab('节点').element() as HTMLElement).click();
  pages.addEventListener('scroll', secondTap, { once: true });
  await tab('我的').click();
  // One page width is the nodes tab at index 1; the first tap was heading for two.
  await expect.poll(() => pages.scrollLeft).toBe(pages.clientWidth);
  await button('nodes 0').click();
  expect(current()).toBe('节点');
});

test('after a rotation the bar and the page agree', async () => {
  const { store } = await startComponentPanel();
  await setScreenWidth(900);
  await showShell(store, testDestinations());
  await tab('节点').click();
  await button('nodes 0').click();
  await setScreenWidth(400);
  await expect.element(tab('设置')).not.toBeInTheDocument();
  // The count of 1 shows that the same page instance went from one layout to the other.
  await expect.element(button('nodes 1')).toBeInViewport();
  expect(current()).toBe('节点');

  await setScreenWidth(900);
  await tab('设置').click();
  await expect.element(page.getByText('崩溃信息上报', { exact: true })).toBeVisible();
  await setScreenWidth(400);
  // Settings exists only in the rail, so the narrow layout falls back to the home tab.
  await expect.element(button('智能')).toBeInViewport();
  expect(current()).toBe('首页');
});

test('a tap on the current item of the rail closes the pages beside it', async () => {
  const { store } = await startComponentPanel();
  await setScreenWidth(900);
  await showShell(store, testDestinations());
  await tab('我的').click();
  await button('mine page').click();
  await expect.element(page.getByText('A page')).toBeVisible();
  // The chosen tab stays the same here, so only closing the pages can remove this one.
  await tab('我的').click();
  await expect.element(page.getByText('A page')).not.toBeInTheDocument();
});

test('an error in one tab leaves the others working', async () => {
  const { store } = await startComponentPanel();
  await showShell(store, testDestinations());
  await tab('节点').click();
  await button('nodes 0').click();
  await button('nodes 1').click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('「节点」出错了');
  await tab('我的').click();
  await button('mine 0').click();
  await expect.element(button('mine 1')).toBeInViewport();
});

test('an expired login closes what is open, says so, and leads to the account tab', async () => {
  const { store, onPanel } = await startComponentPanel({ email: 'anna@example.com' });
  const { navigator } = await showShell(store, testDestinations());
  await button(/未选择线路|当前分组/).click();
  await button('nodes page').click();
  void navigator.push({ surface: 'dialog', content: 'A dialog' });

  await onPanel((panel) => panel.data.sessions.clear());
  // Reloading the profile makes the app run into the ended session.
  await store.set(userProfileProvider);
  await expect.element(page.getByText('登录已过期，请重新登录')).toBeVisible();
  // The pattern may match both texts, and the assertion takes a single element.
  await expect.element(page.getByText(/A page|A dialog/).first()).not.toBeInTheDocument();
  await expect.element(button('mine 0')).toBeInViewport();
});

test('an expired login leaves the welcome dialog to the user', async () => {
  const { store, onPanel } = await startComponentPanel({ email: 'anna@example.com' });
  const { navigator } = await showShell(store, testDestinations());
  // Not awaited yet, as the promise settles only with the user's answer.
  const agreed = showXbWelcomeDialog(navigator);

  await onPanel((panel) => panel.data.sessions.clear());
  await store.set(userProfileProvider);
  await expect.element(page.getByText('登录已过期，请重新登录')).toBeVisible();
  // The notice is out by now, so an expiry that closed the dialog would have done so already.
  expect(navigator.top).not.toBe(navigator.home);
  await button('同意并开始').click();
  expect(await agreed).toBe(true);
});

test('an update is offered once, when nothing covers the shell, and again by its pill', async () => {
  const { store } = await startComponentPanel();
  const showUpdate = vi.fn<typeof showXbUpdateDialog>();
  const { navigator } = await showShell(store, { showUpdate });
  const cover = () => void navigator.push({ surface: 'dialog', content: 'A dialog' });
  cover();
  store.set(availableUpdateProvider, { versionCode: 33 } as AppUpdateModel);
  await expect.element(page.getByText('有新版本啦')).toBeVisible();
  expect(showUpdate).not.toHaveBeenCalled();

  navigator.back();
  await expect.poll(() => showUpdate.mock.calls).toHaveLength(1);
  // Another dialog opens while the offer loads.
  cover();
  await expect.element(page.getByText('A dialog')).toBeVisible();
  const [, , beforeOpen] = showUpdate.mock.lastCall!;
  // Refusing also clears the mark that the update was offered, so the next uncovering offers it
  // again.
  expect(beforeOpen!()).toBe(false);
  // Resets the count, so that the next poll sees the second offer alone.
  showUpdate.mockReset();
  navigator.back();
  await expect.poll(() => showUpdate.mock.calls).toHaveLength(1);
  store.set(availableUpdateProvider, { versionCode: 34 } as AppUpdateModel);
  await button(/有新版本啦/).click();
  // 33 is the repeated offer and 34 the pill's. The arrival of 34 alone offers nothing, or there
  // would be three calls.
  expect(showUpdate.mock.calls.map(([, update]) => update)).toEqual([
    { versionCode: 33 },
    { versionCode: 34 },
  ]);
});
