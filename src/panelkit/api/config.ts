/** The panel's public settings: registration rules, captcha, site URL. */
import { kind, list, real, record, text, textOf, type Of } from '../../../values/record.ts';
import type { HttpService } from '../http/http-service.ts';
import { endpoint } from './endpoint.ts';
import { flag, snakeCase } from './fields.ts';

/** Like `flag`, but also accepts strings. */
const setting = kind<boolean>({
  ...flag,
  // Keeps the 1 or 0 that `flag` writes and widens reading only. "1", "+01" and "TRUE" are true;
  // "10", "yes" and " true" are false, since only the digit form tolerates surrounding spaces.
  read: (json) => flag.read(json) || (typeof json === 'string' && /^(\s*[+]?0*1\s*|true)$/i.test(json)),
});

/** The panel sends 0 when every domain is allowed. */
const emailDomains = kind<readonly string[]>({
  ...list(text),
  // Anything but an array, the 0 included, becomes an empty list, which `write` turns back into 0.
  read: (json) => (Array.isArray(json) ? json.map(textOf) : []),
  write: (domains) => (domains.length > 0 ? domains : 0),
});

/**
 * `snakeCase` derives the keys on the wire from these names, so renaming a field changes what is
 * read: `recaptchaV3SiteKey` is looked up as `recaptcha_v3_site_key`.
 */
export const ConfigModel = record(
  'ConfigModel',
  {
    tosUrl: text.or(null),
    isEmailVerify: setting.or(false),
    isInviteForce: setting.or(false),
    emailWhitelistSuffix: emailDomains.or([]),
    isCaptcha: setting.or(false),
    captchaType: text.or(''),
    recaptchaSiteKey: text.or(null),
    recaptchaV3SiteKey: text.or(null),
    recaptchaV3ScoreThreshold: real.or(0.5),
    turnstileSiteKey: text.or(null),
    appDescription: text.or(''),
    appUrl: text.or(''),
    logo: text.or(null),
    isRecaptcha: setting.or(false),
  },
  snakeCase,
);
export type ConfigModel = Of<typeof ConfigModel>;

export class ConfigApi {
  readonly #http: HttpService;
  constructor(http: HttpService) {
    this.#http = http;
  }

  getConfig(): Promise<ConfigModel> {
    const request = this.#http.get('/api/v1/guest/comm/config');
    // Errors from the request and from `ConfigModel.read` both pass through `endpoint`, so callers
    // see an `XBoardException` either way.
    return endpoint('获取配置失败: ', request, ({ data }) => ConfigModel.read(data));
  }
}
