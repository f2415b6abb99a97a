/**
 * The script that runs inside a tutorial: copy buttons, links, toasts and the image viewer.
 *
 * The functions are sent as source text, so each may use only its parameters and the browser's globals.
 */
import { fromCopyAttribute } from './inline-handlers.ts';
import { addZoom, showImage } from './tutorial-viewer.ts';

/** Calls one of the app's handlers. Resolves with false if the app refuses or fails. */
type Invoke = (handler: 'tutorialCopy' | 'tutorialLink', value: string) => Promise<boolean>;

interface Parts {
  invoke: Invoke;
  fromCopyAttribute: (value: string) => string;
  toast: (message: string) => void;
  showImage: (url: string) => void;
  scrollToAnchor: (name: string) => void;
}

/** A call is a message with a port, on which the app replies. */
const invoke: Invoke = (handler, value) =>
  new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = ({ data }) => {
      port1.close();
      resolve(data === true);
    };
    parent.postMessage([handler, value], '*', [port2]);
  });

function createToast(): Parts['toast'] {
  const host = document.createElement('div');
  host.style.cssText = `all: initial; position: fixed; left: 50%; bottom: 24px; translate: -50%; z-index: 2147483647;
    pointer-events: none`;
  const text = host.attachShadow({ mode: 'closed' }).appendChild(document.createElement('div'));
  text.role = 'status';
  text.style.cssText = `padding: 10px 18px; border-radius: 8px; background: #323232; color: #fff;
    font: 14px "Noto Sans SC Variable", system-ui, sans-serif; box-shadow: 0 2px 10px #0004`;
  let timer: ReturnType<typeof setTimeout> | undefined;
  return (message) => {
    clearTimeout(timer);
    document.documentElement.append(host);
    text.textContent = message;
    timer = setTimeout(() => host.remove(), 1800);
  };
}

function scrollToAnchor(name: string): void {
  let id = name;
  try {
    id = decodeURIComponent(name);
  } catch {
    // A lone percent sign is part of the id.
  }
  const target = document.getElementById(id) ?? document.getElementsByName(id)[0];
  if (target) target.scrollIntoView({ behavior: 'smooth' });
  else if (!id) scrollTo({ top: 0, behavior: 'smooth' });
}

function handleClicks(parts: Parts): void {
  const copying = new Set<Element>();
  async function copy(source: Element) {
    if (copying.has(source)) return;
    copying.add(source);
    const text = parts.fromCopyAttribute(source.getAttribute('data-xb-copy')!);
    const isCopied = await parts.invoke('tutorialCopy', text);
    parts.toast(isCopied ? '已复制' : '复制失败');
    copying.delete(source);
  }
  async function open(url: string) {
    if (/^#(?!\/)/.test(url)) parts.scrollToAnchor(url.slice(1));
    else if (!(await parts.invoke('tutorialLink', url))) parts.toast('无法打开链接');
  }
  function actionFor(target: Element): (() => unknown) | null {
    const source = target.closest('[data-xb-copy]');
    if (source) return () => copy(source);
    const link = target.closest(':is(a, area)[*|href]');
    const url =
      target.closest('[data-xb-jump]')?.getAttribute('data-xb-jump') ??
      link?.getAttribute('href') ??
      link?.getAttribute('xlink:href');
    if (url) return () => open(url);
    const image = target instanceof HTMLImageElement && (target.currentSrc || target.src);
    return image && !getSelection()?.toString() ? () => parts.showImage(image) : null;
  }
  const onClick = (event: Event) => {
    const action = event.target instanceof Element && actionFor(event.target);
    if (!action) return;
    event.preventDefault();
    event.stopPropagation();
    action();
  };
  document.addEventListener('click', onClick, true);
}

/** The article's external style sheets were marked as for print, which holds up neither the text nor this script. */
function applyStyleSheets(): void {
  const sheets = document.querySelectorAll<HTMLLinkElement | HTMLStyleElement>('[data-xb-media]');
  for (const element of sheets) {
    const apply = () => (element.media = element.getAttribute('data-xb-media')!);
    const isLoaded =
      element instanceof HTMLLinkElement
        ? element.sheet
        : element.sheet && (element.sheet.cssRules[0] as CSSImportRule | undefined)?.styleSheet;
    if (isLoaded) apply();
    else element.onload = apply;
  }
}

/** Keys do not leave a frame by themselves, and Escape is the app's back key. */
function forwardEscape(): void {
  addEventListener('keydown', ({ key, repeat, isComposing }) => {
    if (key === 'Escape' && !repeat && !isComposing) parent.postMessage(['back'], '*');
  });
}

/** The message that says that the document and its script are ready. */
export const readyMarker = '__xb_tutorial_ready__';

export const tutorialScript = `'use strict';
(${String(handleClicks)})({
  invoke: ${String(invoke)},
  fromCopyAttribute: ${String(fromCopyAttribute)},
  toast: (${String(createToast)})(),
  showImage: (url) => (${String(showImage)})(url, ${String(addZoom)}),
  scrollToAnchor: ${String(scrollToAnchor)},
});
(${String(applyStyleSheets)})();
(${String(forwardEscape)})();
parent.postMessage(['${readyMarker}'], '*');`;
