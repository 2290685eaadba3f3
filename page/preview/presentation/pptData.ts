import { readBounded, StatusError } from '@/framework/rest/readBounded';
import { t } from '@/framework/text/i18n';
import { textOf } from '@/imClient/contents';
import { parseForeignJson } from '@/imClient/foreignJson';
import { numberOf, recordOf } from '@/messages/payload';
import { FILE_SIZE_THRESHOLD } from '../sizeRules';
import { messageOf } from '../useFileContent';

export interface PptPage {
  /** The number shown, counted from 1; 0 where the list names none. */
  index: number;
  /** The page's document. Without it the document is at `url`. */
  content?: string;
  url: string;
}

export interface PptPageList {
  total: number;
  data: PptPage[];
}

export async function parsePptData(url: string, signal?: AbortSignal): Promise<{ data?: PptPageList; error?: string }> {
  try {
    const bytes = await readBounded(url, FILE_SIZE_THRESHOLD.CONTENT, { signal });
    const { total, data } = recordOf(parseForeignJson(new TextDecoder().decode(bytes)));
    if (typeof total !== 'number' || !Array.isArray(data)) return { error: t('base.filePreview.ppt.invalidData') };
    return { data: { total, data: data.map(pageOf) } };
  } catch (failure) {
    if (failure instanceof StatusError) return { error: t('base.filePreview.ppt.loadDataFailed') };
    return { error: messageOf(failure) || t('base.filePreview.ppt.parseDataFailed') };
  }
}

function pageOf(value: unknown): PptPage {
  const page = recordOf(value);
  const index = numberOf(page.index);
  return 'content' in page ? { index, content: textOf(page.content), url: '' } : { index, url: textOf(page.url) };
}

/** Lets a page tell its size when it has loaded, and again whenever its height changes. */
export function withSizeReporter(html: string, pageId: string): string {
  // The id holds the file's name, and "</script>" would end the script even inside a text.
  const id = JSON.stringify(pageId).replaceAll('<', '\\u003c');
  const reporter = `<style>body { margin: 0; overflow: hidden }</style><script>{
  let reported, timer;
  const report = () => {
    const height = document.body.scrollHeight || 720, width = document.body.scrollWidth || 1280;
    if (height !== reported) parent.postMessage({ type: 'ppt_page_size', pageId: ${id}, height, width }, '*');
    reported = height;
  };
  addEventListener('load', () => {
    report();
    new MutationObserver(() => {
      clearTimeout(timer);
      timer = setTimeout(report, 50);
    }).observe(document.body, { childList: true, subtree: true, attributes: true, characterData: true });
  });
}</script>`;
  const end = html.indexOf('</body>');
  return end < 0 ? html + reporter : html.slice(0, end) + reporter + html.slice(end);
}
