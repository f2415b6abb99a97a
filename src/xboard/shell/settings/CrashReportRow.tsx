/** The switch for crash reports, and what it says. */
import privacyIcon from '@material-design-icons/svg/outlined/privacy_tip.svg?raw';
import { useAtomValue, useStore } from 'jotai';
import { useRef, type RefObject } from 'react';
import { nextFrame } from '../../../common/timing.ts';
import { Switch } from '../../../widgets/control/Switch.tsx';
import {
  sentryReportingPreferenceNotifierProvider,
  sentryReportingPreferenceProvider,
  type SentryReportingChangeResult,
  type SentryReportingPreference,
} from '../../crash-reports/preference.ts';
import { showXbSnackBar } from '../../widgets/XbCenterToast.tsx';
import { XbListRow } from '../../widgets/XbListCard.tsx';
import css from './CrashReportRow.module.css';

/**
 * The two strings stand for the times when there is no preference to read, so code must rule them
 * out before it touches a field.
 */
type State = SentryReportingPreference | 'loading' | 'failed';

const title = '崩溃信息上报';

export function CrashReportRow({ isLarge }: { isLarge: boolean }) {
  const state = useAtomValue(sentryReportingPreferenceProvider);
  const notifier = useAtomValue(sentryReportingPreferenceNotifierProvider);
  const row = useRef<HTMLDivElement>(null);
  const announce = useAnnounce(row);
  // Null while loading, after a failed read and when reporting is not configured. The switch then
  // shows off and gets no handler.
  const usable = typeof state === 'object' && state.configured ? state : null;
  const isOn = usable?.enabled ?? false;
  const canChange = usable && !usable.saving && !usable.restartRequired;
  // Without a handler neither the switch nor the row reacts. This keeps a second change from
  // starting while one is being saved, or after one that waits for a restart. A failed read is the
  // exception: pressing the row then retries.
  const toggle = canChange ? () => announce(notifier.setEnabled(!isOn)) : undefined;
  return (
    <div ref={row} className={css.row}>
      <XbListRow
        icon={privacyIcon}
        title={title}
        subtitle={subtitleOf(state)}
        isLarge={isLarge}
        trailing={<Switch label={title} value={isOn} onChanged={toggle} />}
        onPressed={state === 'failed' ? () => announce(notifier.retry()) : toggle}
      />
    </div>
  );
}

/**
 * The order decides which text wins: the strings come first because they have no fields, and a
 * pending restart outranks a save in progress.
 */
function subtitleOf(state: State): string {
  if (state === 'failed') return '读取设置失败，点击重试';
  if (state === 'loading') return '正在读取设置…';
  if (!state.configured) return '当前版本未配置崩溃信息上报';
  if (state.restartRequired) return '偏好已保存，重启应用后生效；请完全退出后重新打开应用';
  return state.saving ? '正在保存设置…' : '发送原始错误与设备诊断信息，帮助排查故障；选择将在重启后保留';
}

/** Returns a function that shows the result of a change below the row, unless the user has left the page by then. */
function useAnnounce(row: RefObject<HTMLDivElement | null>) {
  const store = useStore();
  return async (change: Promise<SentryReportingChangeResult>) => {
    const result = await change;
    // Read from the store after the wait, because the state of the render that started the change
    // would still hold the old value of `enabled`.
    const message = messageOf(result, store.get(sentryReportingPreferenceProvider));
    if (!message || !row.current) return;
    showXbSnackBar(message);
    // The new subtitle may be longer.
    await nextFrame();
    // The row is looked up again because the page may have been closed during the frame.
    row.current?.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
  };
}

/**
 * Null means that nothing is shown, as for a result that is not named here. On success the text
 * follows the state, so a retry that reads a stored "off" reports that reporting is off.
 */
function messageOf(result: SentryReportingChangeResult, state: State): string | null {
  if (result === 'persistenceFailed') return '设置保存失败，请重试';
  if (result === 'restartRequired') return '偏好已保存，重启应用后生效';
  if (result !== 'success' || typeof state === 'string') return null;
  return state.enabled ? '已开启崩溃信息上报' : '已关闭崩溃信息上报';
}
