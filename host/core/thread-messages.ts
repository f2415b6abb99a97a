/** Messages between the host and the core's thread. */
import { json, record, text, type Of } from '../../values/record.ts';

export interface Place {
  /** The app's home folder; nothing outside of it is read or written. */
  home: string;
  /** Origin of the host's own server, from which nothing is downloaded. */
  ownAddress: string;
}

export interface StartData {
  /** The data folder, which contains `phone.json`. */
  dataFolder: string;
  place: Place;
  isLogWanted: boolean;
}

/** A request from the app. */
export const CoreAction = record('CoreAction', { method: text, id: text, data: json.or(null) });
export type CoreAction = Of<typeof CoreAction>;

export interface ToThread {
  id: number;
  action: CoreAction;
}

export type FromThread =
  | { isReady: true }
  /** The response, as JSON. */
  | { id: number; result: string }
  /** An event from the core, as JSON. */
  | { event: string }
  | { isLogWanted: boolean };
