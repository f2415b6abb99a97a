import { shortAddress } from './http/address.ts';

type Level = 'info' | 'warning' | 'error';
type LogListener = (line: string, level: Level) => void;

const lines = new EventTarget();

/** The app's own log lines. */
export const commonPrint = {
  /** Prints the message. Of the addresses in it only scheme and host are shown, since the rest may hold secrets. */
  log(message: unknown, level: Level = 'info'): void {
    const line = `[APP] ${shortAddress(String(message))}`;
    console.log(line);
    lines.dispatchEvent(new CustomEvent('line', { detail: { line, level } }));
  },

  /** Hands on each line from now on. Answers the function that ends it. */
  listen(listener: LogListener): () => void {
    const onLine = (event: Event) => {
      const { line, level } = (event as CustomEvent<{ line: string; level: Level }>).detail;
      listener(line, level);
    };
    lines.addEventListener('line', onLine);
    return () => lines.removeEventListener('line', onLine);
  },
};
