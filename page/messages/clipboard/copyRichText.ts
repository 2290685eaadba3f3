/*
 * Copies a rich text by the best way that the browser allows. Both flavours are prepared first,
 * then offered to the asynchronous clipboard, then to a copy event, and at last the plain text
 * goes alone. The copy event borrows the page's selection and focus, and gives them back
 * afterwards.
 */
import { copyToClipboard } from '@/framework/clipboard/copyToClipboard';
import { floatingHost } from '@/framework/controls/dialogStack';
import { asWritten } from '@/imClient/foreignJson';
import { buildRichTextPlain, type RichTextContent } from '../text/richTextContent';
import { buildRichTextHtml } from './richHtml';

/** Copies as HTML and as plain text, or at least as plain text. Answers whether it did; it never fails. */
export async function copyRichTextToClipboard(content: RichTextContent): Promise<boolean> {
  const plain = asWritten(content.plain || buildRichTextPlain(content.content));
  const html = asWritten(buildRichTextHtml(content));
  try {
    const flavours = {
      'text/html': new Blob([html], { type: 'text/html' }),
      'text/plain': new Blob([plain], { type: 'text/plain' }),
    };
    // A browser without this interface throws here as well, so a missing clipboard and a refused
    // one both end in the catch.
    await navigator.clipboard.write([new ClipboardItem(flavours)]);
    return true;
  } catch {
    return copyHtmlToClipboard(html, plain) || copyToClipboard(plain);
  }
}

/** The older way, through a copy event. The command needs something selected. */
function copyHtmlToClipboard(html: string, plain: string): boolean {
  const focused = document.activeElement;
  const selection = getSelection();
  // Saved before the holder is selected, as that replaces every range.
  const ranges = selection
    ? Array.from({ length: selection.rangeCount }, (_, place) => selection.getRangeAt(place))
    : [];
  const holder = Object.assign(document.createElement('div'), {
    innerHTML: html,
    contentEditable: 'true',
    ariaHidden: 'true',
  });
  holder.style.cssText = 'position: fixed; top: 0; left: 0; opacity: 0; pointer-events: none';

  function fill(event: ClipboardEvent) {
    if (!event.clipboardData) return;
    // Otherwise the browser would write its own version of the selection instead of the data set
    // here.
    event.preventDefault();
    event.clipboardData.setData('text/html', html);
    event.clipboardData.setData('text/plain', plain);
  }

  try {
    floatingHost().append(holder);
    selection?.selectAllChildren(holder);
    document.addEventListener('copy', fill);
    return document.execCommand('copy');
  } catch {
    return false;
  } finally {
    document.removeEventListener('copy', fill);
    holder.remove();
    // Focus returns before the ranges, since focusing can move the selection.
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
    selection?.removeAllRanges();
    for (const range of ranges) selection?.addRange(range);
  }
}
