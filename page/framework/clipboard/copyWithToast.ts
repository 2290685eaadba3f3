import { beginDeed } from '../controls/deed';
import { toast } from '../controls/toast';
import { type TextKey, t } from '../text/i18n';
import { copyToClipboard } from './copyToClipboard';

/** Tells the user how it went, and answers whether the text has reached the clipboard. */
export async function copyWithToast(
  text: string | Promise<string>,
  copied: TextKey,
  failed: TextKey,
): Promise<boolean> {
  const complain = beginDeed(failed);
  const isCopied = await copyToClipboard(text);
  if (isCopied) toast.success(t(copied));
  else complain();
  return isCopied;
}
