/** Short messages above everything else: a toast in the middle of the screen, and a snack bar at its bottom. */
import infoIcon from '@material-design-icons/svg/outlined/info.svg?raw';
import { useEffect, useLayoutEffect, useRef, useState, type ReactNode } from 'react';
import { animate, curves } from '../../theme/motion.ts';
import { Icon } from '../../widgets/Icon.tsx';
import { xbErrorMessage } from '../panel/error-texts.ts';
import type { XbDomainError } from '../panel/results.ts';
import { XbBrandTheme } from './XbBrandTheme.tsx';
import css from './XbCenterToast.module.css';

export type XbToastTone = 'warning' | 'info' | 'success' | 'error' | 'neutral';

interface ToastOptions {
  title?: string | undefined;
  icon?: string;
  tone?: XbToastTone;
  /** In milliseconds. */
  duration?: number;
}

/**
 * One posted message. The object itself is its identity for removal; `id` serves as the React key.
 */
interface Message {
  id: string;
  place: 'center' | 'bottom';
  duration: number;
  content: ReactNode;
}

/** The state setters of the mounted layers; the app has one. Without a layer, messages are dropped. */
const layers = new Set<(change: (shown: Message[]) => Message[]) => void>();

/** Replaces the message in the same place. Returns the function that removes the new one. */
function post(place: Message['place'], duration: number, content: ReactNode): () => void {
  // A fresh id even for the same text: the new key mounts a new `TimedMessage`, so a repeated
  // message gets its full duration instead of the rest of the old timer.
  const message = { id: crypto.randomUUID(), place, duration, content };
  // Filtering before appending keeps at most one message in each place, while a toast and a snack
  // bar can stand side by side.
  for (const update of layers) update((shown) => [...shown.filter((old) => old.place !== place), message]);
  return () => remove(message);
}

/**
 * Compares by reference, so a message that was already replaced or removed matches nothing and the
 * call has no visible effect.
 */
function remove(message: Message): void {
  for (const update of layers) update((shown) => shown.filter((other) => other !== message));
}

export const XbCenterToast = {
  /** Returns the function that removes this toast, and never a later one. */
  show: (message: string, { duration = 3000, ...look }: ToastOptions = {}) =>
    post('center', duration, <Toast message={message} {...look} />),
  showBrief: (message: string): void => void XbCenterToast.show(message, { duration: 2000 }),
  showFailure: (error: XbDomainError, fallback: string): void =>
    XbCenterToast.showBrief(xbErrorMessage(error, fallback)),
};

export function showXbSnackBar(text: string): void {
  post('bottom', 4000, <p className={css.snackBar}>{text}</p>);
}

/**
 * Removes whichever snack bar is showing, at once and without the fade. A toast in the centre
 * stays.
 */
export function hideXbSnackBar(): void {
  for (const update of layers) update((shown) => shown.filter(({ place }) => place !== 'bottom'));
}

export function XbToastLayer() {
  const [messages, setMessages] = useState<Message[]>([]);
  // A layout effect, because it runs before the passive effects of the same commit: a message
  // posted from one of those already finds the layer.
  useLayoutEffect(() => {
    layers.add(setMessages);
    return () => void layers.delete(setMessages);
  }, []);
  return (
    <XbBrandTheme>
      <div className={css.layer} role="status">
        {messages.map((message) => (
          <TimedMessage key={message.id} message={message} />
        ))}
      </div>
    </XbBrandTheme>
  );
}

/**
 * Holds the message for its duration, fades it for 220 ms and then removes it. A message that is
 * replaced or dismissed earlier unmounts without a fade, and the cleanup cancels its timer.
 */
function TimedMessage({ message }: { message: Message }) {
  const box = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const timer = setTimeout(() => {
      const away = { opacity: 0, scale: 0.82 };
      // `forwards` holds the faded look until React has removed the element; without it the
      // message could flash back for a frame.
      const timing = { duration: 220, easing: curves.easeOut, fill: 'forwards' } as const;
      void animate(box.current!, away, timing).then(() => remove(message));
    }, message.duration);
    return () => clearTimeout(timer);
  }, [message]);
  return (
    <div ref={box} className={css.message} data-place={message.place}>
      {message.content}
    </div>
  );
}

function Toast({ message, title, icon = infoIcon, tone = 'warning' }: ToastOptions & { message: string }) {
  return (
    <div className={css.toast} data-tone={tone}>
      <Icon svg={icon} size={22} />
      <div className={css.text}>
        {title && <strong>{title}</strong>}
        <p>{message}</p>
      </div>
    </div>
  );
}
