/** Offers a new version with its change log, and shows the download's progress or failure. */
import { useRoute } from '../../../navigation/NavigatorView.tsx';
import type { AppUpdateModel } from '../../../panelkit/api/app-version.ts';
import { XbButton } from '../../widgets/XbButton.tsx';
import { XbDialogActions } from '../../widgets/XbConfirm.tsx';
import { XbDialog } from '../../widgets/XbDialog.tsx';
import { XbSpinner } from '../../widgets/XbSpinner.tsx';
import { useUpdateInstall } from './use-update-install.ts';
import css from './XbUpdateDialog.module.css';

/**
 * Draws whatever step `useUpdateInstall` reports; the dialog keeps no state of its own. Offer,
 * progress and failure exclude each other, and a retry calls the same `install` as the first
 * attempt.
 */
export function XbUpdateDialog({ offered }: { offered: AppUpdateModel }) {
  // Has to be rendered inside a route: the heading takes the route's id, and the hook is given the
  // route as well.
  const route = useRoute()!;
  // Version, change log and the forced flag are read from the hook's `update`, not from `offered`.
  const { update, state, install, openInBrowser } = useUpdateInstall(offered, route);

  const controls = (
    <div className={css.controls}>
      {state.step === 'offer' && <Offer isForced={update.force} onInstall={install} />}
      {state.step === 'downloading' && <Progress received={state.received} total={state.total} />}
      {state.step === 'failed' && (
        <>
          <p className={css.failure} role="alert">
            {state.message}
          </p>
          <XbDialogActions
            costsNothing
            cancelLabel="浏览器下载"
            onCancel={openInBrowser}
            confirmLabel="重试"
            onConfirm={install}
          />
        </>
      )}
    </div>
  );
  return (
    <XbDialog actions={controls}>
      <h2 id={route.id} className={css.title}>
        🎉 发现新版本
      </h2>
      <p className={css.version}>{update.versionName} 可用</p>
      {update.changelog && (
        // Focusable, so that it can be scrolled by keyboard.
        <p className={css.changelog} tabIndex={0}>
          {update.changelog}
        </p>
      )}
    </XbDialog>
  );
}

/**
 * A forced update gets a single button and an explanation, with no way to postpone.
 */
function Offer({ isForced, onInstall }: { isForced: boolean; onInstall: () => void }) {
  if (!isForced)
    return (
      <XbDialogActions costsNothing cancelLabel="以后再说" confirmLabel="立即更新" onConfirm={onInstall} />
    );
  return (
    <>
      <XbButton isWide onPressed={onInstall}>
        立即更新
      </XbButton>
      <p className={css.forced}>此为重要更新，必须更新后使用</p>
    </>
  );
}

/**
 * Counts a megabyte as 1,048,576 bytes, so 6,000,000 bytes read as 5.7.
 */
const megabytes = (bytes: number) => (bytes / 2 ** 20).toFixed(1);

function Progress({ received, total }: { received: number; total: number }) {
  // Covers the time before the first byte as well as an unknown total, which also keeps the
  // division below from dividing by zero.
  if (received <= 0 || total <= 0) {
    return (
      <p className={css.preparing} role="status">
        <XbSpinner />
        正在准备下载…
      </p>
    );
  }
  // Truncated, so 999 of 1000 bytes is 99% and not yet 100%. The cap matters when more bytes
  // arrive than the total announced.
  const percent = Math.min(100, Math.trunc((received * 100) / total));
  // The fill is clipped from the right by the part still to come: at 30% the inset is 70%. It
  // repeats the percentage in `data-text`, so both texts must come from the same value.
  return (
    <>
      <div className={css.bar} role="progressbar" aria-label="正在下载" aria-valuenow={percent}>
        {percent}%
        <span
          className={css.fill}
          style={{ clipPath: `inset(0 ${100 - percent}% 0 0)` }}
          data-text={`${percent}%`}
        />
      </div>
      <p className={css.amount}>
        正在下载 · {megabytes(received)} / {megabytes(total)} MB
      </p>
    </>
  );
}
