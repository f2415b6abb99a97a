/** The panel's notices, and which of them each account has read. */
import type { Access } from '../../common/atoms.ts';
import { preferences } from '../../native/preferences.ts';
import { injectedRaceControllerProvider, ownerKeyProvider } from '../state.ts';
import { anonymousOwner } from '../util/encryption.ts';
import { jsonObject } from '../util/json.ts';
import { accountValue } from './account-value.ts';
import type { XbNotice, XbNoticeState } from './models.ts';
import { success } from './results.ts';
import { xboardServiceProvider } from './xboard-service.ts';

const noNotices = success<XbNoticeState>({ notices: [], hasUnread: false, ownerKey: anonymousOwner });

/** Has no notices while signed out, or when they cannot be loaded. */
export const noticeStateProvider = accountValue(
  async (get) => {
    const ownerKey = get(ownerKeyProvider);
    const result = await get(xboardServiceProvider).getNotices();
    // During an outage they are not missing, but come later.
    if (!result.ok && get(injectedRaceControllerProvider)?.isOutage) return result;
    if (!ownerKey || !result.ok || result.value.length === 0) return noNotices;
    const marks = parseMarks(await preferences.get(marksKey(ownerKey)));
    const isUnread = ({ id, updatedAt }: XbNotice) => (marks.get(String(id)) ?? -Infinity) < updatedAt;
    return success({ notices: result.value, hasUnread: result.value.some(isUnread), ownerKey });
  },
  { signedOut: async () => noNotices },
);

/** Marks exactly these notices as read and reloads `noticeStateProvider`. Never rejects. */
export async function markNoticesRead(
  { get, set }: Access,
  { notices, ownerKey }: XbNoticeState,
): Promise<void> {
  if (get(ownerKeyProvider) !== ownerKey) return;
  const marks = Object.fromEntries(notices.map(({ id, updatedAt }) => [String(id), updatedAt]));
  // Without the marks the notices merely stay unread.
  await preferences.set(marksKey(ownerKey), JSON.stringify(marks)).catch(() => {});
  void set(noticeStateProvider);
}

export const noticeMarksPrefix = 'xb_notice_read_v1_';
const marksKey = (owner: string) => noticeMarksPrefix + owner;

/** From each notice's id to its update time when it was read. Corrupt marks count as none. */
function parseMarks(stored: unknown): ReadonlyMap<string, number> {
  const entries = Object.entries(jsonObject(stored) ?? {});
  return new Map(entries.every(isMark) ? entries : []);
}

const isMark = (entry: [string, unknown]): entry is [string, number] =>
  /^-?\d+$/.test(entry[0]) && typeof entry[1] === 'number';
