/** Whether the string is a URL with a host. (`URL` alone also accepts "http:example.org" and "http:///example.org".) */
export const isUrl = (text: string): boolean => /^(https?|ftp):\/\/[^/?#]/i.test(text) && URL.canParse(text);

/** Cuts each URL in the string to scheme and host, for logs: credentials, path and query may hold secrets. */
export const redactUrls = (text: string): string =>
  text.replace(/:\/\/(?:[^\s/?#]*@)?([^\s/?#]*)\S*/g, '://$1');

/** Like `redactUrls`, for a single URL: spaces do not end it, and an unparsable one is not shown at all. */
export function schemeAndHost(address: string): string {
  if (!URL.canParse(address)) return 'an invalid URL';
  const { protocol, host } = new URL(address);
  return `${protocol}//${host}`;
}
