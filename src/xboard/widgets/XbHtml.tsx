/** HTML written in the panel: sanitized, kept inside its box, with links that open outside the app. */
import { useAtomValue, useStore } from 'jotai';
import { useLayoutEffect, useRef, type MouseEvent } from 'react';
import { bridge } from '../../../bridge/client.ts';
import { fromCopyAttribute } from '../html/inline-handlers.ts';
import { loadImages } from '../html/load-images.ts';
import { safeFragment } from '../html/safe-fragment.ts';
import { apiEndpointProvider } from '../state.ts';
import { copyText } from './copy-text.ts';
import { showXbSnackBar } from './XbCenterToast.tsx';
import css from './XbHtml.module.css';

interface XbHtmlProps {
  html: string;
  /** What relative links and images resolve against; the panel's API endpoint by default. */
  baseUrl?: string;
  className?: string | undefined;
}

export function XbHtml({ html, baseUrl, className = '' }: XbHtmlProps) {
  const box = useRef<HTMLDivElement>(null);
  const store = useStore();
  const endpoint = useAtomValue(apiEndpointProvider);
  const base = baseUrl ?? endpoint;
  useLayoutEffect(() => {
    const { fragment, images } = safeFragment(html, base);
    box.current!.replaceChildren(fragment);
    const downloads = new AbortController();
    void loadImages(store, images, downloads.signal);
    return () => downloads.abort();
  }, [html, base, store]);
  return <div ref={box} className={`${css.html} ${className}`} onClick={onClick} />;
}

function onClick(event: MouseEvent): void {
  const target = event.target as Element;
  const url = target.closest('a')?.href;
  const text = target.closest('button')?.dataset.xbCopy;
  // A link that is followed would replace the app.
  if (url) event.preventDefault();
  if (text !== undefined) copyText(fromCopyAttribute(text), '已复制', showXbSnackBar);
  else if (url) bridge.call('phone.open', url).catch(() => {});
}
