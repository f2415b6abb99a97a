/** The native channel calls that need a screen: the device's own UI around the app. */
import { chatChannel } from './contract.ts';
import { drawAbove, element } from './draw.ts';

/** Handles a call that needs the screen. Returns null for calls that must go to the host. */
export function handleInPage(channel: string, method: string, argument: unknown): unknown {
  // The host still gets this call, and opens the session.
  if (channel === chatChannel && method === 'openCrispChat') showToast('此模拟设备没有客服聊天窗口');
  if (channel !== 'com.tarnwell.brask/app') return null;
  switch (method) {
    case 'moveTaskToBack':
      return coverApp();
    case 'openAppSettings':
    case 'openBatteryOptimizationSettings':
      return window.open('/phone', '_blank') !== null;
    case 'tip':
      return showToast((argument as { message: string }).message);
    default:
      return null;
  }
}

const coverId = 'phone-home-screen';

/** Shows the device's home screen with only the app's icon, which brings the app back. */
function coverApp(): true {
  if (document.getElementById(coverId)) return true;
  const icon = element(
    'button',
    'border:0;background:none;color:#fff;font:inherit;display:grid;gap:8px;justify-items:center;cursor:pointer',
    element(
      'span',
      'width:64px;height:64px;border-radius:18px;background:#fff;color:#3b4a7a;font-size:36px;line-height:64px',
      'L',
    ),
    'Lumvane',
  );
  const cover = drawAbove(
    'dialog',
    'inset:0;width:100vw;height:100dvh;max-width:none;max-height:none;padding:0;place-content:center;display:grid;background:linear-gradient(#3b4a7a,#7a5c8e)',
    icon,
  );
  cover.id = coverId;
  cover.addEventListener('close', () => {
    cover.remove();
    simulateHidden(false);
  });
  icon.addEventListener('click', () => cover.close());
  simulateHidden(true);
  return true;
}

/** Brings back an app that was sent to the background. */
export function uncoverApp(): void {
  document.querySelector<HTMLDialogElement>(`#${coverId}`)?.close();
}

/** Fakes the Page Visibility API, so that the app sees itself move to the background and back. */
function simulateHidden(isHidden: boolean): void {
  for (const [name, value] of [
    ['visibilityState', 'hidden'],
    ['hidden', true],
  ] as const)
    // prettier-ignore
    if (isHidden) Object.defineProperty(document, name, { value, configurable: true });
    else Reflect.deleteProperty(document, name);
  document.dispatchEvent(new Event('visibilitychange'));
}

function showToast(message: string): true {
  const toast = drawAbove(
    'output',
    'inset:auto 16px 72px;width:fit-content;max-width:80vw;margin:auto;padding:10px 16px;border-radius:20px;background:#323232;color:#fff',
    message,
  );
  setTimeout(() => toast.remove(), 2500);
  return true;
}
