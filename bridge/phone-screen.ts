/** Tells the user when the app has lost its phone. */
import { bridge } from './client.ts';
import { drawAbove, element } from './draw.ts';

/** A short break, as between two starts of the host, is not worth a word. */
const noticeDelay = 1000;

/** Called once by the page. Answers the function that ends it. */
export function showPhone(): () => void {
  let notice: HTMLElement | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const clear = () => {
    clearTimeout(timer);
    notice?.remove();
    notice = null;
  };
  const stop = bridge.onState((state) => {
    clear();
    if (state === 'connecting') timer = setTimeout(() => (notice = tellUnreachable()), noticeDelay);
    if (state === 'replaced') notice = tellReplaced();
  });
  return () => {
    stop();
    clear();
  };
}

const tellUnreachable = () =>
  drawAbove(
    'output',
    'inset:0 0 auto;width:100%;padding:12px;background:#8c1d18;color:#fff',
    'Lumvane is not running. This page goes on once it is started again.',
  );

function tellReplaced(): HTMLElement {
  const back = element('button', 'font:inherit;padding:8px 20px;margin-top:16px', 'Use it here');
  // The other page has changed settings and data meanwhile, so this one has to begin anew.
  back.addEventListener('click', () => location.reload());
  const text = element('div', '', 'Lumvane is open in another window.');
  const notice = drawAbove('dialog', 'inset:0;margin:auto;padding:24px;border-radius:16px', text, back);
  notice.addEventListener('cancel', (event) => event.preventDefault());
  return notice;
}
