/** Whether the text is an absolute http or https address: the only kinds that a link, picture or download may use. */
export function isSafeUrl(text: string): boolean {
  const scheme = URL.parse(text)?.protocol;
  return scheme === 'http:' || scheme === 'https:';
}

export function isHttpsUrl(text: string): boolean {
  return URL.parse(text)?.protocol === 'https:';
}
