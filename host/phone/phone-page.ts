/** The device's settings page: edits `phone.json` and lets a tester press controls outside the app. */
import { randomBytes } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { text as readText } from 'node:stream/consumers';
import type { Route } from '../server.ts';

/**
 * What the page may do with the device. Keeping it this narrow lets the page work without knowing
 * about channels or files.
 */
export interface PhoneControls {
  description(): Promise<string>;
  /** Throws if `text` is not a valid description. */
  describe(text: string): Promise<void>;
  /**
   * Null as long as there is no shortcut; the page then leaves out the app icon section.
   */
  shortcutLabel(): string | null;
  /** The user data that the app has passed to the support chat. */
  chatFacts: ReadonlyMap<string, string>;
  pressTile(method: 'start' | 'stop'): void;
  pressShortcut(): void;
  openLink(link: string): void;
}

/**
 * Counts the URL-encoded body, where a quote or brace takes three bytes, so the longest
 * description that fits is shorter than this.
 */
const maxBytes = 1_000_000;

/**
 * `address` is a function because it is called for each form, not when the route is created.
 */
export function phonePage(controls: PhoneControls, address: () => string): Route {
  /** CSRF token: only this page knows it, so other sites cannot submit its forms. */
  const secret = randomBytes(24).toString('hex');

  // The key comes from the form and is null if `do` is missing. A name without an entry does
  // nothing, and the browser is still redirected.
  const buttons = new Map<string | null, (value: string) => void | Promise<void>>([
    ['describe', (value) => controls.describe(value)],
    ['start', () => controls.pressTile('start')],
    ['stop', () => controls.pressTile('stop')],
    ['shortcut', () => controls.pressShortcut()],
    ['link', (value) => controls.openLink(value)],
  ]);

  return async (request, response) => {
    if (request.method !== 'POST')
      return show(response, 200, page(controls, secret, await controls.description()));
    // The secret is in the body, so the form has to be read before it can be checked. A refused
    // body gives null, which then fails the comparison below and gets the same 403.
    const fields = await readForm(request);
    if (request.headers.origin !== address() || fields?.get('secret') !== secret)
      return void response.writeHead(403).end('This form is not from this page');
    try {
      await buttons.get(fields.get('do'))?.(fields.get('value') ?? '');
      // A 303 makes the browser load the page with GET, so reloading it does not send the form
      // again.
      response.writeHead(303, { Location: '/phone' }).end();
    } catch (error) {
      const message = (error as Error).message;
      // Shows the submitted text instead of the file's, so that a tester can correct a mistake
      // without typing everything again.
      show(response, 400, page(controls, secret, fields.get('value') ?? '', message));
    }
  };
}

async function readForm(request: IncomingMessage): Promise<URLSearchParams | null> {
  // Without the header, as in a chunked request, this is NaN. Comparing NaN gives false, so such a
  // body is refused unread.
  const length = Number(request.headers['content-length']);
  return length <= maxBytes ? new URLSearchParams(await readText(request)) : null;
}

/**
 * The policy blocks scripts and external resources, so the page has to manage with plain forms and
 * inline styles.
 */
function show(response: ServerResponse, status: number, html: string): void {
  response.writeHead(status, {
    'Content-Type': 'text/html; charset=utf-8',
    'Cache-Control': 'no-store',
    'Content-Security-Policy':
      "default-src 'none'; style-src 'unsafe-inline'; form-action 'self'; frame-ancestors 'none'",
    // With "no-referrer" the form would send `Origin: null`.
    'Referrer-Policy': 'same-origin',
  });
  response.end(html);
}

/**
 * Turns `<b>` into `&#60;b&#62;`. Single quotes stay as they are, so attributes that hold escaped
 * text need double quotes.
 */
const escaped = (text: string) => text.replace(/[&<>"]/g, (character) => `&#${character.charCodeAt(0)};`);

function page(controls: PhoneControls, secret: string, description: string, message = ''): string {
  // `content` is inserted as HTML, so callers escape what they put in it. The browser sends just
  // the pressed button's `do`, which lets one form hold both Start and Stop.
  const form = (content: string) =>
    `<form method="post" action="/phone"><input type="hidden" name="secret" value="${secret}">${content}</form>`;
  const button = (action: string, label: string) =>
    `<button name="do" value="${action}">${escaped(label)}</button>`;
  const shortcut = controls.shortcutLabel();
  const facts = [...controls.chatFacts].map((fact) => `<li>${escaped(fact.join(': '))}</li>`).join('');
  // HTML drops a line break directly after `<textarea>`. The one written there protects a
  // description that itself starts with a line break.
  return `<!doctype html><html lang="en"><meta charset="utf-8"><title>Phone settings</title>
<meta name="viewport" content="width=device-width"><meta name="color-scheme" content="light dark">
<style>*{box-sizing:border-box;max-width:100%}body{font:16px system-ui;width:40rem;margin:auto;padding:1rem}textarea{width:100%;height:24rem;font:13px monospace}
button,input{font:inherit;padding:.4rem .8rem}form{margin:1rem 0}</style>
<h1>Phone settings</h1>
<h2>Quick settings tile</h2>${form(button('start', 'Start') + button('stop', 'Stop'))}
${shortcut === null ? '' : `<h2>App icon</h2>${form(button('shortcut', shortcut))}`}
<h2>Open a link in the app</h2>
${form(`<input name="value" size="40" placeholder="lumvane://install-config?url=…" aria-label="Link">${button('link', 'Open')}`)}
${facts && `<h2>Support chat</h2><ul>${facts}</ul>`}
<h2>This phone</h2>${message && `<p role="alert">${escaped(message)}</p>`}
${form(`<textarea name="value" aria-label="phone.json" spellcheck="false">\n${escaped(description)}</textarea>${button('describe', 'Save')}`)}</html>`;
}
