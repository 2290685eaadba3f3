/*
 * Draws three dots in a message row for somebody who is typing. The dots hold no text, so the
 * translated label with the person's name is what a screen reader gets.
 */
import { useI18n } from '@/framework/text/I18nProvider';
import { personName } from '@/im/channels/channelName';
import { TypingContent } from '@/im/services/typingManager';
import type { CellProps } from '../contracts';
import { MessageRow } from '../row/MessageRow';
import './notices.css';

export function TypingCell({ message, context }: CellProps) {
  const { t } = useI18n();
  const { content, fromUID, channel } = message;
  // Other content has no `fromName` to read, so the label gets an empty name.
  const name = content instanceof TypingContent ? personName(fromUID, content.fromName, channel) : '';
  return (
    <MessageRow message={message} context={context}>
      <span className="vz-msg-typing" role="img" aria-label={t('base.chatPage.typing', { values: { name } })}>
        <i />
        <i />
        <i />
      </span>
    </MessageRow>
  );
}
