/** Whether the text is a web address with a host. (URL alone also takes "http:example.org" and "http:///example.org".) */
export const isUrl = (text: string): boolean => /^(https?|ftp):\/\/[^/?#]/i.test(text) && URL.canParse(text);

/** The text with its addresses cut to scheme and host, fit for logs: login, path and query may hold secrets. */
export const shortAddress = (text: string): string =>
  text.replace(/:\/\/(?:[^\s/?#]*@)?([^\s/?#]*)\S*/g, '://$1');

/** Like `shortAddress`, for a text that is one address: blanks do not end it, and one that cannot be read is not shown. */
export function schemeAndHost(address: string): string {
  if (!URL.canParse(address)) return 'an unreadable address';
  const { protocol, host } = new URL(address);
  return `${protocol}//${host}`;
}
