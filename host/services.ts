/** Combines all services of the simulated device into one table of handlers. */
import { settled } from './disk.ts';
import { fileCalls } from './files.ts';
import type { Device, Handlers } from './handlers.ts';
import { httpCalls } from './http/http-calls.ts';
import { phoneService } from './phone/phone-service.ts';
import { preferenceCalls } from './preferences.ts';
import { secretCalls } from './secrets.ts';
import type { Route } from './server.ts';
import { sqlService } from './sql.ts';

export interface Services {
  handlers: Handlers;
  routes: Readonly<Record<string, Route>>;
  stop(): Promise<void>;
}

/**
 * Builds the call groups for one device and merges them; if two groups had the same name, the
 * later one would win. sql and native stay in variables because they also need stopping, and
 * native supplies the routes.
 */
export function startServices(device: Device): Services {
  const sql = sqlService(device);
  const native = phoneService(device);
  return {
    handlers: {
      ...fileCalls(device),
      ...sql.calls,
      ...httpCalls(device),
      ...preferenceCalls(device),
      ...secretCalls(device),
      ...native.calls,
    },
    routes: native.routes,
    // Runs in sequence: settled first, the databases last, so they stay open until native has
    // stopped.
    async stop() {
      await settled();
      await native.stop();
      await sql.stop();
    },
  };
}
