import { isDesktopPowered } from '../desktop/desktopBridge';

/** Whether the text is an absolute http or https address: the only kinds that a link, picture or download may use. */
export function isSafeUrl(text: string): boolean {
  const scheme = URL.parse(text)?.protocol;
  return scheme === 'http:' || scheme === 'https:';
}

export function isHttpsUrl(text: string): boolean {
  return URL.parse(text)?.protocol === 'https:';
}

/**
 * Whether a text may link there. The desktop program opens nothing but web addresses, so a mail address is no link in
 * it. Without its slashes, "https:x" is read against the page's own address.
 */
export function leavesPage(href: string): boolean {
  return /^mailto:/i.test(href) ? !isDesktopPowered() : /^https?:\/\//i.test(href) && isSafeUrl(href);
}
