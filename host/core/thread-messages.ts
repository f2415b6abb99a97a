/** What host and core say to each other across the thread's border. */
import { json, record, text, type Of } from '../../values/record.ts';

export interface Place {
  /** The app's home folder; nothing outside of it is read or written. */
  home: string;
  /** Origin of the host's own server, from which nothing is downloaded. */
  ownAddress: string;
}

export interface StartData {
  /** Holds `phone.json`. */
  phoneFolder: string;
  place: Place;
  isLogWanted: boolean;
}

/** A request of the app. */
export const CoreAction = record('CoreAction', { method: text, id: text, data: json.or(null) });
export type CoreAction = Of<typeof CoreAction>;

export interface ToThread {
  id: number;
  action: CoreAction;
}

export type FromThread =
  | { isReady: true }
  /** JSON of the answer. */
  | { id: number; answer: string }
  /** JSON of something that the core tells by itself. */
  | { event: string }
  | { isLogWanted: boolean };
