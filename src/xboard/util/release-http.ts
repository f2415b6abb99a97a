/** HTTP for downloads outside the panel SDK. It looks like a browser, and goes through the proxy while that runs. */
import { HttpTimeouts } from '../../../bridge/contract.ts';
import type { Access } from '../../common/atoms.ts';
import { Http } from '../../common/http/http.ts';
import { browserUserAgent } from '../../common/http/user-agent.ts';
import { httpProvider } from '../../providers/http-access.ts';

/** Create one for each request, because the proxy may have started or stopped. Timeouts are in milliseconds. */
export const createReleaseHttpClient = (
  { get }: Pick<Access, 'get'>,
  timeout: number,
  idleTimeout = timeout,
) =>
  new Http({
    ...get(httpProvider).options,
    headers: [['User-Agent', browserUserAgent]],
    timeouts: HttpTimeouts({ connect: timeout, send: timeout, idle: idleTimeout }),
  });
