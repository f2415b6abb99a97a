/** What host and core say to each other across the thread's border. */

export interface StartData {
  /** Holds `phone.json`. */
  phoneFolder: string;
  /** The app's home folder; nothing outside of it is read or written. */
  home: string;
  isLogWanted: boolean;
}

export interface ToThread {
  id: number;
  /** JSON of the app's request. */
  action: string;
}

export type FromThread =
  | { isReady: true }
  /** JSON of the answer. */
  | { id: number; answer: string }
  /** JSON of something that the core tells by itself. */
  | { event: string }
  | { isLogWanted: boolean };
