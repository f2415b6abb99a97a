/** All services of the pretended phone, as one table of calls. */
import { fileCalls } from './files.ts';
import type { Handlers, Phone } from './handlers.ts';
import { httpCalls } from './http.ts';
import { phoneService } from './phone.ts';
import { preferenceCalls } from './preferences.ts';
import { secretCalls } from './secrets.ts';
import { sqlService } from './sql.ts';

export function startServices(phone: Phone): { handlers: Handlers; stop(): Promise<void> } {
  const sql = sqlService(phone);
  const pretended = phoneService(phone);
  return {
    handlers: {
      ...fileCalls(phone),
      ...sql.calls,
      ...httpCalls(),
      ...preferenceCalls(phone),
      ...secretCalls(phone),
      ...pretended.calls,
    },
    async stop() {
      await pretended.stop();
      await sql.stop();
    },
  };
}
