/** Checks the release feed for a newer version and offers it to the user. */
import { createElement } from 'react';
import { bridge } from '../../bridge/client.ts';
import { parseJson } from '../../values/exact-json.ts';
import { record, text, type Of } from '../../values/record.ts';
import { commonPrint } from '../common/app-log.ts';
import type { Access } from '../common/atoms.ts';
import { packageInfo, releaseFeed, releasePage } from '../common/build-info.ts';
import { asBrowser } from '../common/http/as-browser.ts';
import type { Http } from '../common/http/http.ts';
import { currentAppLocalizations } from '../l10n/localizations.ts';
import { showMessage } from '../navigation/messages.ts';
import { httpProvider } from '../providers/http-access.ts';
import { appSettingProvider } from '../providers/settings.ts';
import { errorText } from './safe-run.ts';

export const Release = record('Release', { version: text.as('tag_name'), notes: text.or('').as('body') });
export type Release = Of<typeof Release>;

/** Returns the latest release if it is newer than this version, otherwise null. Throws if the check fails. */
export async function checkForUpdate(http: Http, feed = releaseFeed): Promise<Release | null> {
  try {
    const release = Release.read(parseJson(await asBrowser(http).text(feed)));
    const isNewer = compareVersions(release.version.replaceAll('v', ''), packageInfo.version) > 0;
    return isNewer ? release : null;
  } catch (error) {
    commonPrint.log(`checkForUpdate failed: ${errorText(error)}`, 'warning');
    throw new Error(currentAppLocalizations().networkException, { cause: error });
  }
}

/** Shows nothing unless there is a new release. */
export async function autoCheckUpdate(access: Access): Promise<void> {
  if (!access.get(appSettingProvider).autoCheckUpdate || !releaseFeed) return;
  const release = await checkForUpdate(access.get(httpProvider)).catch(() => null);
  if (release) await showUpdateDialog(access, release);
}

/** "Up to date" is shown only for a manual check. */
export async function showUpdateDialog(
  { set }: Access,
  release: Release | null,
  { isUser = false } = {},
): Promise<void> {
  const texts = currentAppLocalizations();
  if (!release) {
    if (isUser) void showMessage(texts.checkUpdateError, { title: texts.checkUpdate });
    return;
  }
  const notes = parseReleaseBody(release.notes).map((note) => `- ${note}`);
  const version = createElement('div', { style: { font: 'var(--headline-small)' } }, release.version);
  const answer = await showMessage(createElement('div', null, version, notes.join('\n')), {
    title: texts.discoverNewVersion,
    confirmText: texts.goDownload,
    cancelText: isUser ? undefined : texts.noLongerRemind,
  });
  if (answer) await bridge.call('phone.open', releasePage);
  else if (answer === false && !isUser)
    set(appSettingProvider, (setting) => ({ ...setting, autoCheckUpdate: false }));
}

/** The bullet items in release notes. */
export const parseReleaseBody = (body: string): string[] =>
  Array.from(body.matchAll(/- [ \t]*(.*)/g), ([, item]) => item ?? '').filter(Boolean);

/** Positive if the first version is newer. The build number (the 5 in 1.2.3+5) breaks ties. */
export function compareVersions(a: string, b: string): number {
  const [first, second] = [versionNumbers(a), versionNumbers(b)];
  const at = first.findIndex((number, i) => number !== second[i]);
  return at < 0 ? 0 : first[at]! - second[at]!;
}

function versionNumbers(version: string): number[] {
  const [main = '', build = '0'] = version.split('+');
  const [major = '', minor = '0', patch = '0'] = main.split('.');
  return [major, minor, patch, build].map((digits) => {
    if (!/^\d+$/.test(digits)) throw new Error(`"${version}" is not a version`);
    return Number(digits);
  });
}
