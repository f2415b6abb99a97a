import { proxiesActionProvider } from '../../actions/proxies-action.ts';
import { setupActionProvider } from '../../actions/setup-action.ts';
import type { Access } from '../../common/atoms.ts';

/** Tests proxies, on a new core if the last one has crashed. */
export async function testDelays(
  { get }: Access,
  names: readonly string[],
  testUrl: string | null,
): Promise<void> {
  if (await get(setupActionProvider).recoverCore())
    await get(proxiesActionProvider).proxyDelayTest(names, testUrl);
}
