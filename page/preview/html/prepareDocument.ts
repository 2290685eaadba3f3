/**
 * What may stand before the head's first element. Anything else before a doctype would put the document into quirks
 * mode. A tag may have attributes, but "<header>" is no head. Further on, "<head>" may be a script's text.
 */
const BEGINNING = /^(?:\s+|<!--.*?-->|<[!?](?!--)[^>]*>|<(?:html|head)(?:\s[^<>]*)?>){0,99}/is;

/**
 * Reports what the document's own policy forbids. It also keeps a link to "#part" in the document, where a base
 * element would lead it elsewhere.
 */
const MONITOR = `
document.addEventListener('securitypolicyviolation', (event) => {
  const directive = event.effectiveDirective || event.violatedDirective || '';
  if (/script-src|connect-src/.test(directive)) parent.postMessage({ type: 'html-csp-violation', directive }, '*');
});
addEventListener('click', (event) => {
  const href = event.target.closest?.('a[href], area[href]')?.getAttribute('href').trim();
  if (!href?.startsWith('#') || event.defaultPrevented) return;
  event.preventDefault();
  location.replace(location.href.split('#')[0] + href);
});`;

/**
 * What small tools are built on and a document without an origin is refused: a storage, which here ends with its frame,
 * the `submit` event of forms, which still lead nowhere, and copying, for which the browser still asks for a click.
 */
const STAND_INS = `
const define = (target, name, value) =>
  Reflect.defineProperty(target, name, { value, configurable: true, enumerable: true, writable: true });

let isStorageAsked = false;
for (const name of ['localStorage', 'sessionStorage']) {
  const methods = {
    __proto__: Storage.prototype,
    get length() { return Object.keys(items).length; },
    key: (place) => Object.keys(items)[place] ?? null,
    getItem: (key) => (Object.hasOwn(items, key) ? items[key] : null),
    setItem: (key, value) => { define(items, key, String(value)); },
    removeItem: (key) => { delete items[key]; },
    clear: () => Object.keys(items).forEach(methods.removeItem),
  };
  const items = Object.create(methods);
  define(self, name, new Proxy(items, {
    get: (_, key) => {
      isStorageAsked = true;
      return (key in methods ? methods : items)[key];
    },
    set: (_, key, value) => define(items, key, String(value)),
  }));
}

// What finds nothing there and so reloads itself, or leaves for a login, would do that again and again.
const { stop } = self;
addEventListener('beforeunload', () => {
  if (isStorageAsked && !navigator.userActivation?.hasBeenActive) queueMicrotask(stop);
});

let submits = 0;
addEventListener('submit', () => { submits++; }, true);
HTMLFormElement.prototype.requestSubmit = function (submitter = null) {
  if (!this.isConnected || !(this.noValidate || submitter?.formNoValidate || this.reportValidity())) return;
  const goesOn = this.dispatchEvent(new SubmitEvent('submit', { bubbles: true, cancelable: true, submitter }));
  if (goesOn && (submitter?.formMethod || this.method) === 'dialog') this.closest('dialog')?.close(submitter?.value);
};
const isLine = ({ type }) => /^(text|search|url|tel|email|password|number|date.*|time|month|week)$/.test(type);
const submitAfter = (event) => {
  const control = event.composedPath()[0].closest?.('button, input');
  const before = submits;
  // Whoever hears the event may still prevent it, and Safari submits by itself.
  if (control) setTimeout(() => {
    const { form, type } = control;
    if (!form || control.disabled || event.defaultPrevented || submits > before) return;
    if (event.type === 'click') return type === 'submit' && form.requestSubmit(control);
    // Else the browser clicks the button, or there are more lines to fill in.
    const rivals = [...form.elements].filter((other) => other.type === 'submit' || isLine(other));
    if (event.key === 'Enter' && isLine(control) && rivals.length === 1) form.requestSubmit();
  });
};
addEventListener('click', submitAfter, true);
addEventListener('keypress', submitAfter, true);

const { clipboard = {} } = navigator;
const { writeText } = clipboard;
define(navigator, 'clipboard', clipboard);
clipboard.writeText = async (text) => {
  const fill = (event) => {
    event.clipboardData.setData('text/plain', text);
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  try {
    await writeText.call(clipboard, text);
  } catch (refusal) {
    addEventListener('copy', fill, true);
    const isCopied = document.execCommand('copy');
    removeEventListener('copy', fill, true);
    if (!isCopied) throw refusal;
  }
};`;

/** In a block, since the document may use the same names. */
const SCRIPT = `<script data-vz="csp-monitor">${MONITOR}\n{${STAND_INS}\n}\n</script>`;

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
