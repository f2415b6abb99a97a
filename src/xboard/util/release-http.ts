/** HTTP for downloads outside the panel SDK. It looks like a browser, and goes through the proxy while that runs. */
import { HttpTimeouts } from '../../../bridge/contract.ts';
import type { Access } from '../../common/atoms.ts';
import { Http } from '../../common/http/http.ts';
import { httpProvider } from '../../providers/http-access.ts';

const userAgent =
  'Mozilla/5.0 (Linux; Android 14; Pixel 8) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/131.0.0.0 Mobile Safari/537.36';

/** Create one for each request, because the proxy may have started or stopped. Timeouts are in milliseconds. */
export const createReleaseHttpClient = (
  { get }: Pick<Access, 'get'>,
  timeout: number,
  idleTimeout = timeout,
) =>
  new Http({
    ...get(httpProvider).options,
    headers: [['User-Agent', userAgent]],
    timeouts: HttpTimeouts({ connect: timeout, send: timeout, idle: idleTimeout }),
  });
