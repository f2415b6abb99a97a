/**
 * Finds out whether a page that reconnects still shows the current data, or must reload before it writes. The data folder
 * records which page has used it last, and counts the changes since then. The page learns each count. If another page is
 * recorded, that one has used the data in between; if the count is lower, the folder was restored from a copy.
 */
import { randomBytes } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

interface Entry {
  page: string;
  changes: number;
  /** The app and its home folder. An open page works with no other. */
  app: string;
  /** The databases and settings at a clean stop, to notice when one is replaced before the next start. */
  files?: string | undefined;
}

export class LastPage {
  readonly #path: string;
  readonly #home: string;
  /** The record as this host has last read or written it. */
  #line: string;
  #entry: Entry;

  constructor(folder: string, home: string, edition: string) {
    this.#path = join(folder, 'last-page.json');
    this.#home = home;
    try {
      writeFileSync(this.#path, 'null\n', { flag: 'wx' });
    } catch {
      // It exists, or the disk is full. Without it, pages reload when the host is restarted.
    }
    this.#line = this.#read();
    const app = `${edition} in ${home}`;
    const stored = entryOf(this.#line);
    const isCurrent = stored?.app === app && (!stored.files || stored.files === this.#files());
    this.#entry = isCurrent ? stored : { page: newId(), changes: 0, app };
  }

  /** What the page has seen of the data. It sends this when it reconnects. */
  get seen(): string {
    return `${this.#entry.page}.${this.#entry.changes}`;
  }

  hasSeen(seen: string): boolean {
    const [page, changes] = seen.split('.');
    return page === this.#entry.page && Number(changes) <= this.#entry.changes;
  }

  /** Records a page that has just been loaded. */
  begin(): void {
    this.#write({ page: newId(), changes: 0 });
  }

  countChange(): void {
    this.#write({ changes: this.#entry.changes + 1 });
  }

  /** Call this when nothing can change the data any more. */
  stop(): void {
    if (existsSync(this.#home)) this.#write({ files: this.#files() });
  }

  /** Takes only microseconds, so every change is recorded at once. */
  #write(change: Partial<Entry>): void {
    const entry = { ...this.#entry, files: undefined, ...change };
    const line = JSON.stringify(entry);
    try {
      // Otherwise the folder has been replaced while this host was running.
      if (this.#read() !== this.#line) return;
      // Overwriting works on a full disk, too. What is left of a longer line comes after the line break.
      writeFileSync(this.#path, `${line}\n`, { flag: 'r+' });
      this.#line = line;
      this.#entry = entry;
    } catch {
      // The change itself must not fail for it.
    }
  }

  #read(): string {
    return existsSync(this.#path) ? readFileSync(this.#path, 'utf8').split('\n', 1)[0]! : '';
  }

  #files(): string {
    const names = readdirSync(this.#home).filter((name) => /\.(sqlite|json)$/.test(name));
    const describe = (name: string) => {
      const { size, mtimeMs } = statSync(join(this.#home, name));
      return `${name} ${size} ${mtimeMs}`;
    };
    return names.toSorted().map(describe).join();
  }
}

const newId = () => randomBytes(8).toString('hex');

function entryOf(line: string): Entry | null {
  try {
    return JSON.parse(line) as Entry | null;
  } catch {
    return null;
  }
}
