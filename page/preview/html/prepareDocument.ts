import copying from './inserted/copying.js?raw';
import forms from './inserted/forms.js?raw';
import partLinks from './inserted/partLinks.js?raw';
import policyReport from './inserted/policyReport.js?raw';
import storage from './inserted/storage.js?raw';

/**
 * What may stand before the head's first element. Anything else before a doctype would put the document into quirks
 * mode. A tag may have attributes, but "<header>" is no head. Further on, "<head>" may be a script's text.
 */
const BEGINNING = /^(?:\s+|<!--.*?-->|<[!?](?!--)[^>]*>|<(?:html|head)(?:\s[^<>]*)?>){0,99}/is;

/**
 * Runs before the document's own code and leaves it every name: what these files declare stays within functions. The build
 * takes them as written: it neither shortens them nor adapts them to older browsers.
 */
const SCRIPT = `<script data-vz="csp-monitor">${policyReport}${partLinks}${storage}${forms}${copying}</script>`;

/** The text for the frame. Relative addresses count from `baseUrl`, unless the document has a base of its own. */
export function prepareDocument(html: string, baseUrl?: string): string {
  if (!html) return '';
  const base = baseUrl && !/<base\b/i.test(html) ? `<base href="${escapeAttribute(baseUrl)}">` : '';
  const at = BEGINNING.exec(html)?.[0].length ?? 0;
  return html.slice(0, at) + SCRIPT + base + html.slice(at);
}

function escapeAttribute(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('"', '&quot;').replaceAll('<', '&lt;');
}
