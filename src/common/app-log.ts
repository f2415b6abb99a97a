import { shortAddress } from './http/address.ts';

type Level = 'info' | 'warning' | 'error';
type Hear = (line: string, level: Level) => void;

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
  listen(heard: Hear): () => void {
    const hear = (event: Event) => {
      const { line, level } = (event as CustomEvent<{ line: string; level: Level }>).detail;
      heard(line, level);
    };
    lines.addEventListener('line', hear);
    return () => lines.removeEventListener('line', hear);
  },
};
