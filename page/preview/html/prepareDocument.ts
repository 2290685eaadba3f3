// A tag may have attributes, but "<header>" is no head. A tag cannot reach across the next one, which bounds the search.
const HEAD = /<head(?:\s[^<>]*)?>/i;
const HTML = /<html(?:\s[^<>]*)?>/i;
/** Whatever stood before it would put the document into quirks mode. */
const DOCTYPE = /^\s*<!doctype[^<>]*>/i;

/**
 * Reports what the document's own policy forbids. It also keeps a link to "#part" in the document, where a base
 * element would lead it elsewhere.
 */
const MONITOR = `<script data-vz="csp-monitor">
document.addEventListener('securitypolicyviolation', (event) => {
  const directive = event.effectiveDirective || event.violatedDirective || '';
  if (/script-src|connect-src/.test(directive)) parent.postMessage({ type: 'html-csp-violation', directive }, '*');
});
addEventListener('click', (event) => {
  const href = event.target.closest?.('a[href], area[href]')?.getAttribute('href').trim();
  if (!href?.startsWith('#') || event.defaultPrevented) return;
  event.preventDefault();
  location.replace(location.href.split('#')[0] + href);
});
</script>`;

/** The text for the frame. Relative addresses count from `baseUrl`, unless the document has a base of its own. */
export function prepareDocument(html: string, baseUrl?: string): string {
  if (!html) return '';
  const base = baseUrl && !/<base\b/i.test(html) ? `<base href="${escapeAttribute(baseUrl)}">` : '';
  const tag = HEAD.exec(html) ?? HTML.exec(html) ?? DOCTYPE.exec(html);
  const at = tag ? tag.index + tag[0].length : 0;
  return html.slice(0, at) + MONITOR + base + html.slice(at);
}

function escapeAttribute(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('"', '&quot;').replaceAll('<', '&lt;');
}
