import { asWritten } from '@/imClient/foreignJson';
import { floatingHost } from '../controls/dialogStack';

/** Answers whether the text has reached the clipboard; it never fails. Call it within the click, also for a text to come. */
export async function copyToClipboard(source: string | Promise<string>): Promise<boolean> {
  const text = typeof source === 'string' ? asWritten(source) : source.then(asWritten);
  try {
    if (typeof text === 'string') await navigator.clipboard.writeText(text);
    else await navigator.clipboard.write([new ClipboardItem({ 'text/plain': text.then(plainBlob) })]);
    return true;
  } catch {
    // A page on plain http has no clipboard interface, and a browser may refuse it.
    return Promise.resolve(text).then(copyThroughField, () => false);
  }
}

const plainBlob = (text: string) => new Blob([text], { type: 'text/plain' });

function copyThroughField(text: string): boolean {
  const focused = document.activeElement;
  const field = Object.assign(document.createElement('textarea'), { value: text, readOnly: true });
  field.style.cssText = 'position: fixed; top: 0; left: 0; opacity: 0; font-size: 16px';
  try {
    // Outside the topmost dialog the field would be inert.
    floatingHost().append(field);
    field.focus();
    field.select();
    return document.execCommand('copy');
  } catch {
    return false;
  } finally {
    field.remove();
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
  }
}
