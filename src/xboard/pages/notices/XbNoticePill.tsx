/** The pill that announces unread notices. It is part of the first screen; the sheet loads on demand. */
import campaignIcon from '@material-design-icons/svg/filled/campaign.svg?raw';
import { useAtomValue, useStore } from 'jotai';
import { useNavigator } from '../../../navigation/NavigatorView.tsx';
import { Icon } from '../../../widgets/Icon.tsx';
import type { XbNoticeState } from '../../panel/models.ts';
import { markNoticesRead, noticeStateProvider } from '../../panel/notices.ts';
import { showXbSheet } from '../../widgets/XbSheet.tsx';
import css from './XbNoticePill.module.css';

export function XbNoticePill({ isLarge }: { isLarge?: boolean }) {
  const { status, value } = useAtomValue(noticeStateProvider);
  const store = useStore();
  const navigator = useNavigator();
  if (status !== 'fulfilled' || !value?.hasUnread) return null;

  const open = (state: XbNoticeState) =>
    showXbSheet(navigator, async () => {
      const { NoticeSheet } = await import('./NoticeSheet.tsx');
      // Only now: notices whose sheet could not be loaded stay unread.
      await markNoticesRead(store, state);
      return <NoticeSheet notices={state.notices} />;
    });
  return (
    <button type="button" className={css.pill} data-large={isLarge || undefined} onClick={() => open(value)}>
      <span>
        <Icon svg={campaignIcon} size={isLarge ? 16 : 14} />
        有新公告
      </span>
    </button>
  );
}
