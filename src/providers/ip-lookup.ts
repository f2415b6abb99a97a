/** Queries seven services in parallel for the public IP address and its country. The first response wins. */
import { commonPrint } from '../common/app-log.ts';
import { asBrowser } from '../common/http/as-browser.ts';
import type { Http } from '../common/http/http.ts';
import { failure, success, type Result } from '../common/result.ts';

export interface IpInfo {
  ip: string;
  /** Two letters. */
  countryCode: string;
}

/** Each service's URL and its names for the two fields. */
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

/** Succeeds with null if every service failed. Only a cancelled check is a failure. */
export async function checkIp(http: Http, signal: AbortSignal): Promise<Result<IpInfo | null>> {
  const end = new AbortController();
  const limit = AbortSignal.any([signal, end.signal, AbortSignal.timeout(lookupTimeout)]);
  const lookUp = async ([url, ipField, countryField]: (typeof services)[number]): Promise<IpInfo> => {
    try {
      const response = JSON.parse(await asBrowser(http).text(url, limit)) as Record<string, unknown>;
      const { [ipField]: ip, [countryField]: countryCode } = response;
      if (typeof ip !== 'string' || typeof countryCode !== 'string') throw new Error('invalid json');
      return { ip, countryCode };
    } catch (error) {
      if (!signal.aborted && !end.signal.aborted)
        commonPrint.log(`checkIp error ${url}: ${String(error)}`, 'warning');
      throw error;
    }
  };
  try {
    return success(await Promise.any(services.map(lookUp)));
  } catch {
    return signal.aborted ? failure('cancelled') : success(null);
  } finally {
    end.abort();
  }
}
