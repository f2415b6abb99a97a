/** Hands addresses to the user's own programs. */
import { spawn } from 'node:child_process';
import { isOpenableUrl } from '../../bridge/openable-url.ts';

/** Each gets the address as one argument; no shell reads it. */
const openers: Partial<Record<NodeJS.Platform, readonly [command: string, ...more: string[]]>> = {
  darwin: ['open'],
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
};

/** An opener that still runs after this time has found its program. */
const launchTimeout = 1000;

/**
 * Answers whether the address was opened. LUMVANE_OPENER names another program for it; when it is set to nothing, the
 * address is only printed.
 */
export async function openAddress(address: string, isPayment = false): Promise<boolean> {
  if (!isOpenableUrl(address, isPayment)) return false;
  const url = new URL(address);
  const chosen = process.env.LUMVANE_OPENER;
  if (chosen === '') {
    console.log(`would open ${url.href}`);
    return true;
  }
  const [command, ...more] = chosen ? [chosen] : (openers[process.platform] ?? ['xdg-open']);
  return new Promise((resolve) => {
    const program = spawn(command, [...more, url.href], { detached: true, stdio: 'ignore' });
    program.on('error', () => resolve(false));
    program.on('exit', (code) => resolve(code === 0));
    program.unref();
    setTimeout(() => resolve(true), launchTimeout).unref();
  });
}
