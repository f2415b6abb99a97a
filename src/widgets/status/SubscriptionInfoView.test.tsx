/*
 * Checks the rendered text and bar of a subscription against its raw byte counts and expiry
 * seconds, and then the relative time as a faked clock moves on.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { now } from '../../../values/time.ts';
import { SubscriptionInfo } from '../../models/profile.ts';
import { LastUpdateTimeText, SubscriptionInfoView } from './SubscriptionInfoView.tsx';

const GB = 2n ** 30n;
/**
 * Half past midnight in local time: formatted in UTC, it would show the day before in zones well
 * east of Greenwich. The seconds are whole, as `BigInt` requires.
 */
const earlyOnNewYear = BigInt(new Date(2030, 0, 1, 0, 30).getTime() / 1000);

// Upload and download are 1 GB each, so 2 GB are used in each case. With a total of 1 GB the share
// of 2 is capped at 1. The last expiry lies beyond the range of `Date` and reads like no expiry at
// all.
test.each([
  { total: 0n, expire: 0n, text: '', share: undefined },
  { total: 4n * GB, expire: 0n, text: '2GB / 4GB · Long term effective', share: 0.5 },
  { total: GB, expire: earlyOnNewYear, text: '2GB / 1GB · 2030-01-01', share: 1 },
  { total: 4n * GB, expire: 10n ** 17n, text: '2GB / 4GB · Long term effective', share: 0.5 },
])('a subscription of $total bytes until $expire', async ({ total, expire, text, share }) => {
  const info = SubscriptionInfo({ upload: GB, download: GB, total, expire });
  const { container } = await render(<SubscriptionInfoView info={info} />);
  expect([container.textContent, container.querySelector('progress')?.value]).toEqual([text, share]);
});

test('the time since an update refreshes every minute and when the page becomes visible', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  // `now` has to be read after the clock is faked, so that both times come from the same clock.
  const { container } = await render(<LastUpdateTimeText time={now()} />);
  expect(container.textContent).toBe('Just now');
  vi.advanceTimersByTime(60_000);
  await expect.element(container).toHaveTextContent('1 minute ago');
  // Changing the system time fires no interval, so the new text can only come from the visibility
  // event.
  vi.setSystemTime(Date.now() + 2 * 3600_000);
  document.dispatchEvent(new Event('visibilitychange'));
  await expect.element(container).toHaveTextContent('2 hours ago');
});
