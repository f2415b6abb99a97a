/** Combines all services of the simulated device into one table of handlers. */
import { fileCalls } from './files.ts';
import type { Handlers, Phone } from './handlers.ts';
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

export function startServices(phone: Phone): Services {
  const sql = sqlService(phone);
  const device = phoneService(phone);
  return {
    handlers: {
      ...fileCalls(phone),
      ...sql.calls,
      ...httpCalls(phone),
      ...preferenceCalls(phone),
      ...secretCalls(phone),
      ...device.calls,
    },
    routes: device.routes,
    async stop() {
      await device.stop();
      await sql.stop();
    },
  };
}
