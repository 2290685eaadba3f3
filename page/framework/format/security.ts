/** Whether the text is an absolute http or https address: the only kinds that a link, picture or download may use. */
export function isSafeUrl(text: string): boolean {
  const scheme = schemeOf(text);
  return scheme === 'http:' || scheme === 'https:';
}

export function isHttpsUrl(text: string): boolean {
  return schemeOf(text) === 'https:';
}

function schemeOf(text: string): string | undefined {
  try {
    return new URL(text).protocol;
  } catch {
    return undefined;
  }
}
