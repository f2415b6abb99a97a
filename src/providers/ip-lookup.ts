/** Asks seven services at once for the public address and its country. The first answer wins. */
import { commonPrint } from '../common/app-log.ts';
import { asBrowser } from '../common/http/as-browser.ts';
import type { Http } from '../common/http/http.ts';
import { failure, success, type Result } from '../common/result.ts';

export interface IpInfo {
  ip: string;
  /** Two letters. */
  countryCode: string;
}

/** Where a service answers, and what it calls the two fields. */
const services = [
  ['https://ipwho.is/', 'ip', 'country_code'],
  ['https://api.myip.com/', 'ip', 'cc'],
  ['https://ipapi.co/json', 'ip', 'country_code'],
  ['https://ident.me/json', 'ip', 'cc'],
  ['http://ip-api.com/json', 'query', 'countryCode'],
  ['https://api.ip.sb/geoip', 'ip', 'country_code'],
  ['https://ipinfo.io/json', 'ip', 'country'],
] as const;

const lookupTimeout = 10_000;

/** Answers nothing when every service failed. Only a check that was cancelled is a failure. */
export async function checkIp(http: Http, signal: AbortSignal): Promise<Result<IpInfo | null>> {
  const end = new AbortController();
  const limit = AbortSignal.any([signal, end.signal, AbortSignal.timeout(lookupTimeout)]);
  const ask = async ([url, ipField, countryField]: (typeof services)[number]): Promise<IpInfo> => {
    try {
      const answer = JSON.parse(await asBrowser(http).text(url, limit)) as Record<string, unknown>;
      const { [ipField]: ip, [countryField]: countryCode } = answer;
      if (typeof ip !== 'string' || typeof countryCode !== 'string') throw new Error('invalid json');
      return { ip, countryCode };
    } catch (error) {
      if (!signal.aborted && !end.signal.aborted)
        commonPrint.log(`checkIp error ${url}: ${String(error)}`, 'warning');
      throw error;
    }
  };
  try {
    return success(await Promise.any(services.map(ask)));
  } catch {
    return signal.aborted ? failure('cancelled') : success(null);
  } finally {
    end.abort();
  }
}
