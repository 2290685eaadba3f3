import { useCallback, useSyncExternalStore } from 'react';
import { draftOf } from '@/conversation/drafts/ownDrafts';
import { ZERuv } from '@/framework/app/ZERuv';
import { Tag } from '@/framework/controls/Tag';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { useLateCode } from '@/framework/late/useLateCode';
import { useI18n } from '@/framework/text/I18nProvider';
import { personName } from '@/im/channels/channelName';
import { useChannelInfo } from '@/im/channels/useChannelInfo';
import { foldSessionPreviewOf } from '@/im/conversation/foldSessionPreview';
import type { ConversationWrap } from '@/im/model/conversationWrap';
import { TypingManager } from '@/im/services/typingManager';
import { isConversationClosed } from '@/imClient/cache/groupDisband';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { type Channel, type Message, MessageStatus, ReminderType } from '@/imClient/records';
import { isSaidBySender, messageDigest, nameIn, personNamedIn } from '@/messages/digest/messageDigest';
import { textReader } from '@/messages/digest/textReader';
import { formatDraftPreview } from './draftPreview';

/** A bot's answer changes many times a second, and would be read anew each time. */
const MORE_THAN_FITS = 500;

/** A row's second line: who is typing, else the draft, else what was said last. */
export function LastLine({ conversation, isOpen }: { conversation: ConversationWrap; isOpen: boolean }) {
  const { t } = useI18n();
  const { channel, lastMessage, simpleReminders } = conversation;
  const typing = useTyping(channel);
  const written = draftOf(conversation);
  if (typing) {
    const name =
      channel.channelType === CHANNEL_TYPE_PERSON ? '' : personName(typing.fromUID, typing.fromName, channel);
    return (
      <>
        <span className="vz-conversation__typing" aria-hidden />
        {`${name} ${t('base.conversationList.typing')}`.trim()}
      </>
    );
  }

  // While the chat is open the draft is in its composer, and the stored one is behind. A closed chat has no composer in
  // which one could empty it.
  const draft = isOpen || isConversationClosed(currentImRuntime(), channel) ? '' : formatDraftPreview(written);
  const reminders = simpleReminders.filter(
    ({ done, reminderType }) => !done && reminderType !== ReminderType.mentionMe,
  );
  return (
    <>
      {draft && <span className="vz-conversation__label">{t('base.conversationList.draft')} </span>}
      {reminders.map(({ reminderID, text }) => (
        <span key={reminderID} className="vz-conversation__label">
          {text}{' '}
        </span>
      ))}
      {draft || (lastMessage && <LastMessage channel={channel} message={lastMessage} />)}
    </>
  );
}

function LastMessage({ channel, message }: { channel: Channel; message: Message }) {
  const { t } = useI18n();
  const showsSender = channel.channelType !== CHANNEL_TYPE_PERSON && isSaidBySender(message);
  useLateCode(textReader);
  useChannelInfo(showsSender || message.remoteExtra.revoke ? personNamedIn(message) : undefined, { chat: channel });

  const session = foldSessionPreviewOf(currentImRuntime()).get(channel.getChannelKey());
  if (session) {
    const names = session.participants.map(({ uid, name }) => personName(uid, name, channel));
    const values = { participants: names.join(' × '), count: session.count };
    return (
      <>
        <Tag className="vz-row-tag vz-conversation__working">{t('base.conversationList.aiCollaborating')}</Tag>{' '}
        {t('base.conversationList.aiCollabCount', { values })}
      </>
    );
  }
  const sender = message.fromUID === ZERuv.loginInfo.uid ? t('base.revoke.you') : nameIn(message);
  return (
    <>
      {message.status === MessageStatus.failed && (
        <span className="vz-conversation__label">{t('base.message.notSent')} </span>
      )}
      {showsSender && sender && `${sender}: `}
      {messageDigest(message, MORE_THAN_FITS)}
    </>
  );
}

function useTyping(channel: Channel) {
  const subscribe = useCallback((onChange: () => void) => TypingManager.shared.addTypingListener(onChange), []);
  return useSyncExternalStore(subscribe, () => TypingManager.shared.getTyping(channel));
}
