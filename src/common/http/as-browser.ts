import { Http } from './http.ts';

const userAgent =
  'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/120.0.0.0 Safari/537.36';

/** The same client with a browser's user agent, for services that reject other clients. */
export const asBrowser = ({ options }: Http): Http =>
  new Http({ ...options, headers: [['User-Agent', userAgent]] });
