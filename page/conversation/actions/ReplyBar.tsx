import { Pencil, Reply, X } from 'lucide-react';
import { IconButton } from '@/framework/controls/IconButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useChannelInfo } from '@/im/channels/useChannelInfo';
import type { Message } from '@/imClient/records';
import { messageDigest, nameIn, personNamedIn } from '@/messages/digest/messageDigest';
import './actions.css';

interface ReplyBarProps {
  message: Message;
  isEdit: boolean;
  onClose(): void;
}

/** Above the editor: the message that the next one answers, or that is being edited. */
export function ReplyBar({ message, isEdit, onClose }: ReplyBarProps) {
  const { t } = useI18n();
  useChannelInfo(personNamedIn(message), { chat: message.channel });
  const label = t(`base.conversation.replyView.${isEdit ? 'edit' : 'reply'}`);
  const Icon = isEdit ? Pencil : Reply;

  return (
    // biome-ignore lint/a11y/useSemanticElements: it is no set of form fields
    <div className="vz-reply-bar" role="group" aria-label={label}>
      <Icon size={16} aria-hidden />
      <p className="vz-reply-bar__text">
        {label} <b>{nameIn(message)}</b> {messageDigest(message)}
      </p>
      <IconButton icon={<X />} size="sm" label={t('base.common.cancel')} tooltip={false} onClick={onClose} />
    </div>
  );
}
