/** Takes tokens, passwords, subscription URLs and e-mail addresses out of a crash event, and shortens its texts. */
import type { ErrorEvent } from '@sentry/browser';
import { host } from '../../../bridge/client.ts';
import { redactUrls } from '../../common/http/url.ts';

const secretName = /token|auth_data|authorization|password|subscribe_?url|uuid|secret/i;
/** As in a query, a header, JSON or YAML. An unquoted value may hold blanks, so it runs to the end of the line. */
const namedSecret = new RegExp(
  String.raw`((?:${secretName.source})["']?\s*[:=]\s*)(?:"(?:\\.|[^"\\])*"|.+)`,
  'gi',
);
const prefixedSecret = /(Bearer\s+|\/s\/(?:encrypted\/)?)[^\s"']+/gi;
/** Limited in length, or a long text without blanks would take minutes. */
const emailAddress = /[\p{L}\p{N}.!#$%&*+/=?^_{|}~-]{1,64}@[\p{L}\p{N}.-]{1,255}\.\p{L}{2,}/gu;

const maxTextLength = 1000;

/** `hideKnown` masks the secrets that the app has seen; the others are recognised by what is around them. */
export function scrubEvent(event: ErrorEvent, hideKnown: (text: string) => string): ErrorEvent {
  // Stack frames keep their file names; of every other URL only the host is left.
  const ownScripts = `${host.address.address}/assets/`;
  const scrub = (text: string) =>
    redactUrls(hideKnown(text.replaceAll(ownScripts, 'assets/')))
      .replace(namedSecret, '$1…')
      .replace(prefixedSecret, '$1…')
      .replace(emailAddress, '…')
      .slice(0, maxTextLength);
  const json = JSON.stringify({ ...event, sdkProcessingMetadata: undefined }, (key, value: unknown) => {
    if (secretName.test(key)) return '…';
    return typeof value === 'string' ? scrub(value) : value;
  });
  return JSON.parse(json) as ErrorEvent;
}
