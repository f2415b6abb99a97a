/** Shows a notice when the host connection is lost, and brings the app to the front for a deep link. */
import { bridge } from './client.ts';
import { drawAbove, element } from './draw.ts';
import { uncoverApp } from './screen-calls.ts';

/** Brief outages, such as a host restart, show no notice. */
const noticeDelay = 1000;

/** Called once by the page. Returns the cleanup function. */
export function showHostNotices(): () => void {
  let notice: HTMLElement | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const clear = () => {
    clearTimeout(timer);
    notice?.remove();
    notice = null;
  };
  const stop = bridge.onState((state) => {
    clear();
    if (state === 'connecting') timer = setTimeout(() => (notice = showUnreachable()), noticeDelay);
    if (state === 'replaced') notice = showReplaced();
  });
  const stopLinks = bridge.on('phone.link', uncoverApp);
  return () => {
    stop();
    stopLinks();
    clear();
  };
}

const showUnreachable = () =>
  drawAbove(
    'output',
    'inset:0 0 auto;width:100%;padding:12px;background:#8c1d18;color:#fff',
    'Lumvane is not running. This page reconnects when it is started again.',
  );

function showReplaced(): HTMLElement {
  const back = element('button', 'font:inherit;padding:8px 20px;margin-top:16px', 'Use it here');
  // The other page may have changed settings and data, so reload.
  back.addEventListener('click', () => location.reload());
  const text = element('div', '', 'Lumvane is open in another window.');
  const notice = drawAbove('dialog', 'inset:0;margin:auto;padding:24px;border-radius:16px', text, back);
  notice.addEventListener('cancel', (event) => event.preventDefault());
  return notice;
}
