/** Receives crash reports and prints one line for each. */
import { Reply, type Routes } from './route.ts';

/** The provider does not check the public key, which is no secret anyway. */
export const crashReportDsn = (url: string) => `${url.replace('://', `://${'0'.repeat(32)}@`)}/1`;

interface CrashEvent {
  message?: string;
  exception?: { values?: { type?: string; value?: string }[] };
}

export const crashReportRoutes: Routes = {
  'POST /api/1/envelope/'({ text, log }) {
    // An envelope is three lines of JSON: its header, the item's header and the event.
    const { message, exception } = JSON.parse(text.split('\n')[2] ?? '{}') as CrashEvent;
    const error = exception?.values?.at(-1);
    const summary = error ? `${error.type}: ${error.value}` : (message ?? 'no message');
    log(`Crash report: ${summary.replace(/\p{Cc}+/gu, ' ').slice(0, 200)}`);
    return new Reply({});
  },
};
