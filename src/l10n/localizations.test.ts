/*
 * Checks the language tables, the choice of a locale and the wording of elapsed times. English is
 * loaded once and serves as the reference: the other tables must have its keys, and relative times
 * are formatted with it. Plural forms are tested by calling the message functions with counts at
 * which the form changes.
 */
import { beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest';
import { newStore } from '../common/atoms.ts';
import { fromSeconds } from '../../values/time.ts';
import {
  appLocalizationsProvider,
  currentAppLocalizations,
  loadAppLocalizations,
  resolveLocale,
  supportedLocales,
  type AppLocalizations,
} from './localizations.ts';
import { relativeTimeText } from './relative-time.ts';

let english: AppLocalizations;
beforeAll(async () => void (english = await loadAppLocalizations('en')));

describe.each(supportedLocales)('the texts in %s', (locale) => {
  test('have the same keys as English, and each interpolates its argument once', async () => {
    const texts = await loadAppLocalizations(locale);
    // Compares arrays, so the order of the keys matters too.
    expect(Object.keys(texts)).toEqual(Object.keys(english));
    // Collects the faulty entries so that a failure lists them all. A plain text must not be blank
    // or contain leftover template characters. A function is called with 7007, and splitting its
    // result there gives two parts only if the number occurs exactly once.
    const wrong = Object.entries(texts).filter(([, message]) =>
      typeof message === 'string'
        ? !message.trim() || /[${}]|undefined/.test(message)
        : (message as (value: unknown) => string)(7007).split('7007').length !== 2,
    );
    expect(wrong).toEqual([]);
  });
});

test.each([
  ['en', ['0 days ago', '1 day ago', '2 days ago', '21 days ago']],
  ['ja', ['0日前', '1日前', '2日前', '21日前']],
  ['zh_CN', ['0 天前', '1 天前', '2 天前', '21 天前']],
  ['ru', ['0 дней назад', '1 день назад', '2 дня назад', '21 день назад']],
])('day counts are pluralized in %s', async (locale, forms) => {
  const texts = await loadAppLocalizations(locale);
  expect([0, 1, 2, 21].map(texts.daysAgo)).toEqual(forms);
});

test('Russian plural forms depend on the last two digits', async () => {
  const { yearsAgo } = await loadAppLocalizations('ru');
  const formOf = (count: number) => yearsAgo(count).split(' ')[1];
  expect([1, 101].map(formOf)).toEqual(['год', 'год']);
  expect([3, 4, 22, 104].map(formOf)).toEqual(['года', 'года', 'года', 'года']);
  // 11, 12, 14 and 111 do not follow their last digit, unlike 101 and 22 above.
  expect([5, 11, 12, 14, 25, 111].map(formOf)).toEqual(['лет', 'лет', 'лет', 'лет', 'лет', 'лет']);
});

// Only the language part is compared, so zh-Hant-TW finds zh_CN. An unknown stored locale goes
// straight to English without trying the device languages.
test.each([
  ['zh_CN', ['en-US'], 'zh_CN'],
  [null, ['ja-JP', 'en'], 'ja'],
  [null, ['zh-Hant-TW'], 'zh_CN'],
  [null, ['de-DE', 'ru'], 'ru'],
  [null, ['de-DE'], 'en'],
  [null, [], 'en'],
  ['xx', ['ja'], 'en'],
])('stored locale %s and device languages %j resolve to %s', (stored, device, locale) =>
  expect(resolveLocale(stored, device)).toBe(locale),
);

test('code without a store uses the most recently set language', async () => {
  const store = newStore();
  store.set(appLocalizationsProvider, await loadAppLocalizations('ja'));
  expect(store.get(appLocalizationsProvider).cancel).toBe('キャンセル');
  expect(currentAppLocalizations().cancel).toBe('キャンセル');
  store.set(appLocalizationsProvider, english);
  expect(currentAppLocalizations().cancel).toBe('Cancel');
});

const [minute, hour, day] = [60, 3600, 86_400];
// Months have 30 days and years 365, rounded down: 364 days give 12 months and 800 days give 2
// years.
test.each([
  [-3 * day, 'Just now'],
  [59, 'Just now'],
  [minute, '1 minute ago'],
  [61 * minute, '1 hour ago'],
  [23 * hour, '23 hours ago'],
  [29 * day, '29 days ago'],
  [30 * day, '1 month ago'],
  [364 * day, '12 months ago'],
  [800 * day, '2 years ago'],
])('%i seconds ago reads %s', (seconds, text) => {
  // Fixes the present in milliseconds, the same moment as the 1,700,000,000 seconds below.
  vi.setSystemTime(1_700_000_000_000);
  onTestFinished(() => void vi.useRealTimers());
  expect(relativeTimeText(fromSeconds(1_700_000_000 - seconds), english)).toBe(text);
});
