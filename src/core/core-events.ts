/** Parses the core's events and dispatches them by type. */
import { bridge } from '../../bridge/client.ts';
import { parseJson } from '../../values/exact-json.ts';
import { text, textOf } from '../../values/record.ts';
import { commonPrint } from '../common/app-log.ts';
import { TrackerInfo } from '../models/connections.ts';
import { ActionResult, CoreEvent } from '../models/core-protocol.ts';
import { Log } from '../models/log.ts';
import { Delay } from '../models/proxies.ts';
import { serviceChannel } from './service.ts';

/**
 * A readable event leads to one call of one method here. The methods run inside the try of
 * listenToCore, so an exception that one throws synchronously is logged as a warning and goes no
 * further.
 */
export interface CoreEventListener {
  onLog(log: Log): void;
  onDelay(delay: Delay): void;
  onRequest(request: TrackerInfo): void;
  /** The content of a provider was loaded. */
  onLoaded(provider: string): void;
  onCrash(message: string): void;
}

/** Returns the unsubscribe function. */
export function listenToCore(listener: CoreEventListener): () => void {
  return bridge.on('channel.event', ({ channel, method, argument }) => {
    if (channel !== serviceChannel) return;
    try {
      // A crash can arrive in two ways: as a method of its own, with the message as its argument,
      // or as an event of type 'crash', which dispatch handles. Both end in onCrash.
      if (method === 'crash') listener.onCrash(textOf(argument ?? ''));
      else if (method === 'event') dispatch(listener, readEvent(argument));
    } catch (error) {
      // One event that cannot be read must not stop the next ones.
      commonPrint.log(`Unreadable core event: ${String(error)}`, 'warning');
    }
  });
}

/**
 * Unwraps two layers: the JSON text holds an ActionResult, whose data field holds the CoreEvent
 * with its type and data. An exception from either layer reaches the catch in listenToCore.
 */
const readEvent = (argument: unknown) =>
  CoreEvent.read(ActionResult.read(parseJson(text.read(argument))).data);

function dispatch(listener: CoreEventListener, { type, data }: CoreEvent): void {
  switch (type) {
    case 'log':
      return listener.onLog(Log.read(data));
    case 'delay':
      return listener.onDelay(Delay.read(data));
    case 'request':
      return listener.onRequest(TrackerInfo.read(data));
    case 'loaded':
      return listener.onLoaded(text.read(data));
    case 'crash':
      return listener.onCrash(textOf(data ?? ''));
  }
}
