import type { Page } from 'playwright-core';

const RUN = 'try{top.hit()}catch{}';

/** What a stranger may write. Whatever runs calls the window's `hit`. */
export const HOSTILE_TEXTS = [
  `"'><script>${RUN}</script><img src=https://stranger.test/ onerror=${RUN}><svg onload=${RUN}><form id=ZERuv><input name=attributes></form>`,
  `[a](javascript:${RUN}) <a href="javascript:${RUN}">b</a> [c](data:text/html,<script>${RUN}</script>) <b id=fetch>`,
  `javascript:${RUN}`,
  `data:text/html,<script>${RUN}</script>`,
  '__proto__',
  '../../../../stray',
  '\u202Egnp.exe\u2066\u202E',
  'W'.repeat(100_000),
];

/** Ids, times and numbers stay, or nothing would be shown at all. */
const WRITTEN_FIELD =
  /(name|title|text|content|plain|caption|preview|snippet|placeholder|address|remark|notice|description|summary|abstract|topic|label|tags|value|subject|html|url|cover|img|icon|category|reason|changelog|extension|mime|format|kind)$/i;

/** Each field gets another of the texts in every record, so a list shows them all. */
function rewrite(answer: unknown): unknown {
  const uses = new Map<string, number>();
  function visit(value: unknown, field: string): unknown {
    if (typeof value === 'string') {
      if (!WRITTEN_FIELD.test(field)) return value;
      const use = uses.get(field) ?? 0;
      uses.set(field, use + 1);
      return HOSTILE_TEXTS[use % HOSTILE_TEXTS.length];
    }
    if (Array.isArray(value)) return value.map((item) => visit(item, field));
    if (typeof value !== 'object' || value === null) return value;
    return Object.fromEntries(Object.entries(value).map(([name, item]) => [name, visit(item, name)]));
  }
  return visit(answer, '');
}

/**
 * From now on the texts stand in the place of all that people have written. The service would refuse some of them, but
 * another one might not.
 */
export async function rewriteAnswers(page: Page): Promise<void> {
  await page.route('**', async (route) => {
    const request = route.request();
    // The folders of a mailbox are known by their names.
    if (request.resourceType() !== 'fetch' || request.url().endsWith('mailboxes')) return route.fallback();
    const response = await route.fetch().catch(() => undefined);
    const isJson = request.method() !== 'HEAD' && response?.headers()['content-type']?.includes('json');
    // A page that has gone on no longer waits for the answer.
    if (!response) return route.abort().catch(() => {});
    const json = isJson ? rewrite(await response.json().catch(() => null)) : undefined;
    await route.fulfill({ response, json }).catch(() => {});
  });
}

/** Collects what no text may bring about: a script that runs, a dialog, and a request that it sends somewhere. */
export async function watchForHits(page: Page, origin: string): Promise<string[]> {
  const hits: string[] = [];
  await page.exposeFunction('hit', () => hits.push('a script ran'));
  page.on('dialog', (dialog) => {
    hits.push(`dialog: ${dialog.message()}`);
    void dialog.dismiss();
  });
  page.on('request', (request) => {
    // A previewed document may load its own pictures, in a frame that knows nothing of the login.
    if (request.frame() !== page.mainFrame()) return;
    const url = new URL(request.url());
    const isStray = url.pathname.endsWith('/stray') && 'token' in request.headers();
    if (isStray || (url.protocol.startsWith('http') && url.origin !== origin)) hits.push(`request: ${url.href}`);
  });
  return hits;
}

/** What would run at a press, and what has left its place. */
export function findFaults(page: Page): Promise<string[]> {
  return page.evaluate(() => {
    const faults = new Set<string>();
    const nameOf = ({ localName, className }: Element) => `${localName}.${className}`;
    if (document.documentElement.scrollWidth > innerWidth) faults.add('The window scrolls sideways');
    for (const element of document.body.querySelectorAll('*')) {
      const { href = '', src = '', action = '' } = element as Partial<HTMLAnchorElement & HTMLFormElement>;
      const runs = [href, action, element.localName === 'iframe' && src].some((it) =>
        /^(javascript|data):/.test(String(it)),
      );
      if (runs) faults.add(`${nameOf(element)} leads to a script`);
      if (element.closest('pre, table, [role=table]')) continue;
      const { overflowX } = getComputedStyle(element);
      const scrolls = (overflowX === 'auto' || overflowX === 'scroll') && element.scrollWidth > element.clientWidth + 1;
      if (scrolls) faults.add(`${nameOf(element)} scrolls sideways`);
      const { right, width } = element.getBoundingClientRect();
      if (width > 0 && right > innerWidth + 1 && element.matches('button, input, textarea, h1, h2, h3'))
        faults.add(`${nameOf(element)} has left the window`);
    }
    return [...faults];
  });
}
