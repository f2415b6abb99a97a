import { redactUrls } from './http/url.ts';

type Level = 'info' | 'warning' | 'error';
type LogListener = (line: string, level: Level) => void;

const lines = new EventTarget();

/** The app's own log lines. */
export const commonPrint = {
  /** Prints the message. URLs in it are cut to scheme and host, since the rest may hold secrets. */
  log(message: unknown, level: Level = 'info'): void {
    const line = `[APP] ${redactUrls(String(message))}`;
    console.log(line);
    lines.dispatchEvent(new CustomEvent('line', { detail: { line, level } }));
  },

  /** Subscribes to future lines. Returns the unsubscribe function. */
  listen(listener: LogListener): () => void {
    const onLine = (event: Event) => {
      const { line, level } = (event as CustomEvent<{ line: string; level: Level }>).detail;
      listener(line, level);
    };
    lines.addEventListener('line', onLine);
    return () => lines.removeEventListener('line', onLine);
  },
};
