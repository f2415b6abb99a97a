/** The base URL of the panel's web site, ending in a slash; null unless the text is an http(s) URL without a login. */
export function normalizeSiteBase(text: string | null | undefined): string | null {
  const trimmed = text?.trim() ?? '';
  // The URL parser alone would find a host in "https:site" and "https:///site".
  if (!/^https?:\/\/[^/\\]/i.test(trimmed) || !URL.canParse(trimmed)) return null;
  const { origin, pathname, username, password, port } = new URL(trimmed);
  if (username || password || port === '0') return null;
  return origin + (pathname.endsWith('/') ? pathname : `${pathname}/`);
}
