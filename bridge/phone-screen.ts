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
  const showLater = (text: string) => (timer = setTimeout(() => (notice = showBanner(text)), noticeDelay));
  const reload = () => {
    clear();
    // The browser asks first if a text is not saved, and the user may keep the page to copy it.
    showLater('This page is outdated and can no longer save anything. Reload it.');
    location.reload();
  };
  const stop = bridge.onState((state) => {
    clear();
    if (state === 'connecting')
      showLater('Lumvane is not running. This page reconnects when it is started again.');
    if (state === 'replaced') notice = showReplaced(reload);
    if (state === 'outdated') reload();
  });
  const stopLinks = bridge.on('phone.link', uncoverApp);
  return () => {
    stop();
    stopLinks();
    clear();
  };
}

const showBanner = (text: string) =>
  drawAbove('output', 'inset:0 0 auto;width:100%;padding:12px;background:#8c1d18;color:#fff', text);

function showReplaced(reload: () => void): HTMLElement {
  const back = element('button', 'font:inherit;padding:8px 20px;margin-top:16px', 'Use it here');
  // The other page may have changed settings and data.
  back.addEventListener('click', reload);
  const text = element('div', '', 'Lumvane is open in another window.');
  const notice = drawAbove('dialog', 'inset:0;margin:auto;padding:24px;border-radius:16px', text, back);
  notice.addEventListener('cancel', (event) => event.preventDefault());
  return notice;
}
