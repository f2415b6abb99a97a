/** Loads parts of the page when they are first needed, although the host may have gone or changed since. */
import { lazy, type ComponentType } from 'react';
import { bridge } from '../../bridge/client.ts';

/** Any call waits until the host responds. */
const hostIsBack = () => bridge.call('phone.connections');

/** Like React's `lazy`, which would keep a failure for ever: while the host is down, the component keeps loading. */
export const onDemand = <Props>(load: () => Promise<ComponentType<Props>>) =>
  lazy(async () => ({ default: await load().catch(() => hostIsBack().then(load)) }));

/** Once the host serves another build, the parts that were not loaded yet are gone. Reloads the page when one is needed. */
export function followBuild(): void {
  addEventListener('vite:preloadError', () => void reloadIfChanged());
}

async function reloadIfChanged(): Promise<void> {
  await hostIsBack();
  const served = await (await fetch('/')).text();
  // The name of the page's script contains a hash of everything that it loads.
  const { pathname } = new URL(document.querySelector<HTMLScriptElement>('script[src]')!.src);
  if (!served.includes(pathname)) location.reload();
}
