/** Asks an endpoint for the panel's public configuration, to see whether it can be used. */
import type { Access } from '../../common/atoms.ts';
import { withTimeout } from '../../common/timing.ts';
import { moduleLifetimeProvider } from '../state.ts';
import { createReleaseHttpClient } from '../util/release-http.ts';

const timeout = 5000;

export async function probeEndpoint(access: Access, baseUrl: string): Promise<boolean> {
  const request = new AbortController();
  const signal = AbortSignal.any([request.signal, access.get(moduleLifetimeProvider).signal]);
  const url = `${baseUrl}/api/v1/guest/comm/config`;
  const isOk = async () => {
    const response = await createReleaseHttpClient(access, timeout).send({ url, signal });
    // A blocked connection often delivers the headers and then stalls.
    await response.bytes(1024 * 1024);
    // A redirect to another origin drops the token, so signed-in calls would fail there.
    return response.ok && new URL(response.url).origin === new URL(url).origin;
  };
  try {
    return await withTimeout(isOk(), () => false, timeout);
  } catch {
    return false;
  } finally {
    request.abort();
  }
}
