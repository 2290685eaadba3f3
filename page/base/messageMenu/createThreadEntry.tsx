/*
 * Lets the user turn a group message into a thread. The entry decides whether the message
 * qualifies, its click opens the naming dialog with a name proposed from the message, and the
 * dialog calls back with the final name. Only then is the thread created, announced and opened. An
 * error on that way rejects the callback's promise, which keeps the dialog open.
 */
import { MessageSquarePlus } from 'lucide-react';
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { createOverlay } from '@/framework/controls/overlays';
import { toast } from '@/framework/controls/toast';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { t } from '@/framework/text/i18n';
import { getEffectiveContent } from '@/im/message/effectiveContent';
import { inferMsgType } from '@/im/message/messageKind';
import { MessageContentTypeConst as Type } from '@/im/model/contentTypes';
import { isMessageAuthorAi } from '@/im/services/messageClasses';
import { createThreadFromMessage, trackSubchannelCreated } from '@/im/threads/threadService';
import { isConversationClosed } from '@/imClient/cache/groupDisband';
import { CHANNEL_TYPE_GROUP, CHANNEL_TYPE_THREAD, stripSpacePrefix } from '@/imClient/channelIds';
import { isSystemContentType } from '@/imClient/contentRegistry';
import { Channel, type Message } from '@/imClient/records';
import { messageDigest } from '@/messages/digest/messageDigest';
import type { MenuEntry } from './menuEntry';
import { TopicDialog } from './TopicDialog';

const PROPOSED_NAME_LENGTH = 20;

/**
 * Messages of these types get no item. System messages are excluded by a check of their own, so
 * they needn't be listed.
 */
const TYPES_WITHOUT_THREAD: ReadonlySet<number> = new Set([
  Type.gif,
  Type.voice,
  Type.smallVideo,
  Type.location,
  Type.card,
  Type.mergeForward,
  Type.lottieSticker,
  Type.lottieEmojiSticker,
  Type.interactiveCard,
  Type.summaryNotify,
  Type.joinOrganization,
]);

export const createThreadEntry: MenuEntry = (message) => {
  const { channel, contentType, messageID } = message;
  // A message inside a thread has another channel type, so threads don't nest. The id is required
  // because the new thread names its source message by it.
  if (!ZERuv.remoteConfig.threadOn || channel.channelType !== CHANNEL_TYPE_GROUP || !messageID) return undefined;
  if (isSystemContentType(contentType) || TYPES_WITHOUT_THREAD.has(contentType)) return undefined;
  if (isConversationClosed(currentImRuntime(), channel)) return undefined;
  return {
    actionKey: 'createThread',
    group: 'derived',
    title: t('base.module.contextMenus.createThread'),
    icon: <MessageSquarePlus />,
    testid: 'ctx-message-create-thread',
    onClick: () => askForTopic(message),
  };
};

function askForTopic(message: Message): void {
  const channel_id = stripSpacePrefix(message.channel.channelID);
  Zoz.shared.track('channel_subchannel_create_dialog_opened', { channel_id });
  // Runs of white space become one space, so "a", two line breaks and "b" give "a b" in the
  // one-line input. Spreading splits by code points, so the cut after 20 can't halve a surrogate
  // pair.
  const proposal = [...messageDigest(message).replace(/\s+/g, ' ')].slice(0, PROPOSED_NAME_LENGTH).join('');
  const overlay = createOverlay();
  overlay.show(
    <TopicDialog
      messageId={message.messageID}
      proposal={proposal}
      onCreate={(name) => createThread(message, name)}
      onClose={overlay.close}
    />,
  );
}

/**
 * Runs as the dialog's onCreate, so whatever is thrown here is told there, with the typed name
 * still in place.
 */
async function createThread(message: Message, name: string): Promise<void> {
  // Naming takes time, and what was revoked meanwhile must not travel on.
  if (message.remoteExtra.revoke) throw new Error('the message was revoked');
  // The service gets the id as the channel has it; only the tracking of the opened dialog strips
  // the space prefix.
  const groupNo = message.channel.channelID;
  // Takes the content as it is now shown, so an edited message enters the thread with its edited
  // text. The raw object is preferred, and encoding is the fallback when there is none.
  const content = getEffectiveContent(message);
  const thread = await createThreadFromMessage({
    groupNo,
    name,
    sourceMessageId: message.messageID,
    sourceMessagePayload: content.contentObj ?? content.encodePayload(),
  });
  toast.success(t('base.module.createThread.success'));
  trackSubchannelCreated(thread, 'message_right_click', {
    title: name,
    channelId: groupNo,
    fromMsgType: inferMsgType(message),
    isAiMsg: isMessageAuthorAi(message.fromUID),
  });
  // Without a short id the user stays where they are and sees only the notice.
  if (thread.short_id) ZERuv.endpoints.showConversation(new Channel(thread.channel_id, CHANNEL_TYPE_THREAD));
}
