import { bridge } from '../../bridge/client.ts';
import { commonPrint } from '../common/app-log.ts';
import { redactUrls } from '../common/http/url.ts';

/** Logs a line also on the device, which here is the host's terminal: whoever runs the provider reads it there. */
export function logOnDevice(message: string): void {
  commonPrint.log(message, 'warning');
  bridge.call('phone.log', redactUrls(message)).catch(() => {});
}
