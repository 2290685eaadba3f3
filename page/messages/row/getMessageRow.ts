import { dateFormat, dateOfTimestamp, formatMessageTimestamp } from '@/framework/format/time';
import { isMessageSelectable } from '@/im/conversation/list/displayRules';
import type { MessageWrap } from '@/im/message/messageWrap';
import { TypingContent } from '@/im/services/typingManager';
import type { MessageConversationContext } from '../contracts';
import { isSaidBySender } from '../digest/messageDigest';
import { resolveWebhookRowDisplay, webhookFromOfMessage } from '../webhook/webhookSender';

export interface RowDescription {
  /** It follows a message of the same sender, and goes without picture and head line. */
  isContinue: boolean;
  selectionMode: boolean;
  showCheckbox: boolean;
  isSelected: boolean;
  /** Its context menu is open. */
  isActive: boolean;
  /** It has a menu, and takes the keyboard's focus for it. */
  hasMenu: boolean;
  timestamp: string;
  timeOnly: string;
}

export function getMessageRow(message: MessageWrap, context: MessageConversationContext): RowDescription {
  const selectionMode = context.editOn();
  const showCheckbox = selectionMode && isMessageSelectable(message);
  const isMessage = !(message.content instanceof TypingContent);
  return {
    isContinue: continuesRun(message) && !context.forceStandaloneMessage?.(message.message),
    selectionMode,
    showCheckbox,
    isSelected: showCheckbox && message.checked,
    isActive: isMessage && context.isContextMenuOpen(message.message),
    hasMenu: isMessage && !selectionMode,
    timestamp: isMessage ? formatMessageTimestamp(message.timestamp) : '',
    timeOnly: dateFormat(dateOfTimestamp(message.timestamp), 'hh:mm'),
  };
}

/** A notice has a sender too, but shows none that the next message could go on from. */
export function continuesRun(message: MessageWrap): boolean {
  const { isContinueFromPrevious, preMessage } = message;
  if (!isContinueFromPrevious || !preMessage || !isSaidBySender(preMessage.message)) return false;
  return webhookLooksOf(message) === webhookLooksOf(preMessage);
}

/** Each message of a webhook brings the name and the picture that it had then. */
function webhookLooksOf(message: MessageWrap): string | undefined {
  const webhook = webhookFromOfMessage(message);
  return webhook && Object.values(resolveWebhookRowDisplay(webhook)).join('\n');
}
