/** What the update dialog does: check again, download, install, or hand the download to the browser. */
import { useStore } from 'jotai';
import { useEffect, useRef, useState } from 'react';
import { bridge } from '../../../../bridge/client.ts';
import type { Route } from '../../../navigation/navigator.ts';
import { useBackGuard } from '../../../navigation/NavigatorView.tsx';
import {
  downloadCandidates,
  openFirstDownload,
  type AppUpdateModel,
} from '../../../panelkit/api/app-version.ts';
import { logFailure } from '../../crash-reports/reporter.ts';
import { XbApkDownloader } from '../../updates/apk-download.ts';
import { updateServiceProvider } from '../../updates/update-check.ts';
import { useSubmitGuard } from '../../widgets/guards.ts';

type InstallState =
  | { step: 'offer' }
  /** In bytes; `total` is 0 while the size is unknown. */
  | { step: 'downloading'; received: number; total: number }
  | { step: 'failed'; message: string };

const failureTexts = {
  hashMismatch: '文件校验失败，请重试',
  networkError: '下载失败，网络异常',
  installFailed: '安装启动失败，请手动安装',
  browserFailed: '无法打开下载链接，请重试',
};

const progressInterval = 100;
const closeDelay = 500;

/** Closes `route` once the installer or the browser has taken over. */
export function useUpdateInstall(offered: AppUpdateModel, route: Route) {
  const store = useStore();
  const [update, setUpdate] = useState(offered);
  const [state, setState] = useState<InstallState>({ step: 'offer' });
  const { guardSubmit } = useSubmitGuard();
  const download = useRef<AbortController>(null);
  useEffect(() => () => download.current?.abort(), []);
  // Back cancels a download, and only then closes the dialog.
  useBackGuard(() => {
    download.current?.abort();
    return false;
  }, state.step === 'downloading');

  const fail = (reason: keyof typeof failureTexts) =>
    setState({ step: 'failed', message: failureTexts[reason] });
  const showProgress = (received: number, total: number) =>
    setState({ step: 'downloading', received, total });

  async function openInBrowser(target: AppUpdateModel) {
    const open = async (url: string) => route.isOpen && bridge.call('phone.open', url);
    if (await openFirstDownload(target, open)) route.close();
    else fail('browserFailed');
  }

  async function install() {
    const { signal } = (download.current = new AbortController());
    const cancelled = new Promise<null>((cancel) => signal.addEventListener('abort', () => cancel(null)));
    showProgress(0, 0);
    // The offer may be days old, and its package replaced since.
    const check = await Promise.race([store.get(updateServiceProvider).check(), cancelled]);
    if (!check) return setState({ step: 'offer' });
    const target = check.$kind === 'UpdateAvailable' ? check.update : update;
    setUpdate(target);
    const urls = downloadCandidates(target);
    if (urls.length === 0) return openInBrowser(target);

    const onProgress = throttled(showProgress);
    const result = await XbApkDownloader.download(store, { urls, sha256: target.sha256, signal, onProgress });
    if (result !== 'success') return signal.aborted ? setState({ step: 'offer' }) : fail(result);
    await new Promise((resolve) => setTimeout(resolve, closeDelay));
    route.close();
  }

  // Back does not close the dialog during a download, so an error that left it in that state would lock the user out.
  const run = (action: () => Promise<void>) =>
    void guardSubmit(action).catch((error: unknown) => {
      fail('networkError');
      logFailure('self-update failed', error);
    });
  return {
    update,
    state,
    install: () => run(install),
    openInBrowser: () => run(() => openInBrowser(update)),
  };
}

/** The last report always passes, so that the bar ends at 100 %. */
function throttled(report: (received: number, total: number) => void) {
  let lastTime = -Infinity;
  return (received: number, total: number) => {
    const now = performance.now();
    if (now - lastTime < progressInterval && received !== total) return;
    lastTime = now;
    report(received, total);
  };
}
