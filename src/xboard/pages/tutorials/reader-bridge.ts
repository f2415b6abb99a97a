/** The app's end of the messages that the reader's frame sends: its progress, and its requests to copy and open links. */
import { bridge } from '../../../../bridge/client.ts';
import { resolveTutorialLink } from '../../html/addresses.ts';
import { readyMarker } from '../../html/tutorial-script.ts';

export interface ReaderContent {
  /** A document made by `buildTutorialHtml`. */
  html: string;
  /** The panel's web site, ending in a slash. */
  baseUrl: string;
  /** Resolves when that tutorial has been closed again. */
  onOpenTutorial: (id: bigint) => Promise<unknown>;
}

interface ReaderListener {
  /** The empty reader has loaded and was sent the document. */
  onSent: () => void;
  onReady: () => void;
  onBack: () => void;
}

/** Each load has a frame of its own, so a message of an earlier load is never accepted. Returns the stop function. */
export function serveReader(frame: HTMLIFrameElement, content: ReaderContent & ReaderListener): () => void {
  const onMessage = ({ source, data, ports }: MessageEvent<unknown>) => {
    // Every sandboxed frame has the origin "null", so only the source tells them apart.
    if (!source || source !== frame.contentWindow || !Array.isArray(data)) return;
    const [name, ...values] = data as unknown[];
    if (name === 'waiting') {
      frame.contentWindow.postMessage(content.html, '*');
      content.onSent();
    } else if (name === readyMarker) content.onReady();
    else if (name === 'back') content.onBack();
    else
      void handle(name, values, content)
        .catch(() => false)
        .then((result) => ports[0]?.postMessage(result));
  };
  addEventListener('message', onMessage);
  return () => removeEventListener('message', onMessage);
}

async function handle(name: unknown, values: unknown[], content: ReaderContent): Promise<boolean> {
  const [value] = values;
  if (values.length !== 1 || typeof value !== 'string') return false;
  if (name === 'tutorialLink') return openLink(value, content);
  if (name !== 'tutorialCopy') return false;
  await navigator.clipboard.writeText(value);
  return true;
}

async function openLink(link: string, { baseUrl, onOpenTutorial }: ReaderContent): Promise<boolean> {
  const resolved = resolveTutorialLink(link, baseUrl);
  if (!resolved) return false;
  const { origin, hash, username, password } = new URL(resolved);
  if (username || password) return false;
  const id = BigInt(/^#\/docs\/(\d+)$/.exec(hash)?.[1] ?? 0);
  const isTutorial = origin === new URL(baseUrl).origin && id > 0n && id < 2n ** 63n;
  if (!isTutorial) return bridge.call('phone.open', resolved);
  await onOpenTutorial(id);
  return true;
}
