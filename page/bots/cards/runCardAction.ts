import { copyToClipboard } from '@/framework/clipboard/copyToClipboard';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { t } from '@/framework/text/i18n';
import { isIncomingWebhookSender } from '@/im/channels/incomingWebhook';
import type { CellProps } from '@/messages/contracts';
import { parseWebhookIssuePreviewTarget } from '@/search/links/convoyLinks';
import type { CardSubmitVM } from './CardSubmitVM';
import type { CardAction } from './drawing/renderZunoCard';
import { openUrl } from './openUrl';

/** Does what the user has pressed on a card. Showing and hiding is the renderer's own work. */
export function runCardAction(action: CardAction, form: CardSubmitVM, cell: CellProps): void {
  if (action.type === 'open') followLink(action.url, cell);
  else if (action.type === 'copy') void copy(action.text);
  else if (action.type === 'submit') void form.submit(action);
}

/** A webhook's link to an issue opens beside the chat. Where that has no place for it, it is a link like any other. */
function followLink(url: string, { message, context }: CellProps): void {
  const issue = isIncomingWebhookSender(message.fromUID) && parseWebhookIssuePreviewTarget(url);
  if (issue && context.openWebhookPreview) context.openWebhookPreview(issue);
  else openUrl(url);
}

async function copy(text: string): Promise<void> {
  const complain = beginDeed('base.message.interactiveCard.copyFailed');
  if (await copyToClipboard(text)) toast.success(t('base.message.interactiveCard.copySuccess'));
  else complain(undefined, { tone: 'warning' });
}
