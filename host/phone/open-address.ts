/** Opens URLs in the user's default programs. */
import { spawn } from 'node:child_process';
import { isOpenableUrl } from '../../bridge/openable-url.ts';
import { print } from '../print.ts';

/** Each receives the URL as a single argument, without a shell. */
const openers: Partial<Record<NodeJS.Platform, readonly [command: string, ...more: string[]]>> = {
  darwin: ['open'],
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
};

/** An opener that is still running after this many milliseconds is assumed to have succeeded. */
const launchTimeout = 1000;

/**
 * Returns whether the URL was opened; if not, it is printed. LUMVANE_OPENER overrides the program; if it is set but
 * empty, the URL is only printed.
 */
export async function openUrl(address: string, isPayment = false): Promise<boolean> {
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
    // Also after the timeout: without a screen, a browser can take seconds to fail.
    const fail = () => {
      print(`${command} cannot open ${url.href}`);
      resolve(false);
    };
    program.on('error', fail);
    program.on('exit', (code) => (code === 0 ? resolve(true) : fail()));
    program.unref();
    setTimeout(() => resolve(true), launchTimeout).unref();
  });
}
