/** Whether the text is a web address with a host. (URL alone also takes "http:example.org" and "http:///example.org".) */
export const isUrl = (text: string): boolean => /^(https?|ftp):\/\/[^/?#]/i.test(text) && URL.canParse(text);

/** The text with its addresses cut to scheme and host, fit for logs: login, path and query may hold secrets. */
export const shortAddress = (text: string): string =>
  text.replace(/([a-z][a-z\d+.-]*:\/\/)(?:[^\s/?#]*@)?([^\s/?#]*)\S*/gi, '$1$2');
