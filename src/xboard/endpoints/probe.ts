/** Asks an endpoint for the panel's public configuration, to see whether it can be used. */
import type { Access } from '../../common/atoms.ts';
import { isPanelResponse } from '../../panelkit/http/response.ts';
import { moduleLifetimeProvider } from '../state.ts';
import { createEndpointHttpClient } from '../util/release-http.ts';

/** In milliseconds, for the whole response. */
const timeout = 5000;

export async function probeEndpoint(access: Access, baseUrl: string): Promise<boolean> {
  const { signal } = access.get(moduleLifetimeProvider);
  const url = `${baseUrl}/api/v1/guest/comm/config`;
  try {
    const response = await createEndpointHttpClient(access, { total: timeout }).send({ url, signal });
    // A blocked connection often delivers the headers and then stalls, and a parked domain has a page for every path.
    const body = new TextDecoder().decode(await response.bytes(1024 * 1024));
    // A redirect to another origin drops the token, so signed-in calls would fail there.
    const isOwn = new URL(response.url).origin === new URL(url).origin;
    return response.ok && isOwn && isPanelResponse(body);
  } catch {
    return false;
  }
}
