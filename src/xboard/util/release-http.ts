/** HTTP for downloads outside the panel SDK. It looks like a browser, and goes through the proxy while that runs. */
import { HttpTimeouts } from '../../../bridge/contract.ts';
import type { Access } from '../../common/atoms.ts';
import { Http } from '../../common/http/http.ts';
import { browserUserAgent } from '../../common/http/user-agent.ts';
import { httpProvider, providerHttpProvider } from '../../providers/http-access.ts';

type Get = Pick<Access, 'get'>;

const asBrowser = ({ options }: Http, timeouts: Partial<HttpTimeouts>) =>
  new Http({
    ...options,
    headers: [['User-Agent', browserUserAgent]],
    timeouts: HttpTimeouts(timeouts),
  });

/**
 * Create one for each request, because the proxy may have started or stopped. `timeout` limits each step; the last
 * argument overrides individual steps or limits the whole response. All in milliseconds.
 */
export const createReleaseHttpClient = (
  { get }: Get,
  timeout: number,
  timeouts: Partial<HttpTimeouts> = {},
) => asBrowser(get(httpProvider), { connect: timeout, send: timeout, idle: timeout, ...timeouts });

/** For the provider's endpoints. Only a failure to connect through the selected line is followed by a direct attempt. */
export const createEndpointHttpClient = ({ get }: Get, timeouts: Partial<HttpTimeouts>) =>
  asBrowser(get(providerHttpProvider), { connect: 4000, ...timeouts });
