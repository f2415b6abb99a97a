/** Simulates quitting the app: it disappears, and its icon starts it again. */
import { element } from './draw.ts';

/** A page cannot close itself, so this navigates to one without the app, which ends all pending work. */
export function closePage(): void {
  const icon = element('a', 'color:#fff;font:16px system-ui', 'Open Lumvane');
  icon.href = location.origin;
  const body = element(
    'body',
    'margin:0;height:100dvh;display:grid;place-content:center;background:linear-gradient(#3b4a7a,#7a5c8e)',
    icon,
  );
  const head = '<!doctype html><title>Lumvane</title><meta name="viewport" content="width=device-width">';
  const page = new Blob([head, body.outerHTML], { type: 'text/html' });
  location.replace(URL.createObjectURL(page));
}
