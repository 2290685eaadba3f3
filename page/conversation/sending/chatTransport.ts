import { ZERuv } from '@/framework/app/ZERuv';
import { getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import type { ConversationVM } from '@/im/conversation/ConversationVM';
import { getEffectiveContent } from '@/im/message/effectiveContent';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { type MessageContent, PlainTextContent, type Reply } from '@/imClient/contents';
import type { Message } from '@/imClient/records';
import { webhookNameOf } from '@/messages/webhook/webhookSender';
import type { PriorityRegistry } from '../composer/parts/priorityRegistry';
import type { ChatSendOperation } from '../composer/plan/buildPlan';
import type { ChatTransport } from '../composer/plan/executePlan';
import { prepareMediaContent, uploadImageBlock } from './mediaContents';
import { buildRichTextMixed } from './richTextMixed';
import { refuseIfDisbanded, sendMessage } from './sendMessage';
import { latestRecordOf } from './sendTarget';

/** Sends the operations of the kind that `id` names, also in place of a built-in way. */
export interface ChatSendOperationHandler {
  id: ChatSendOperation['kind'];
  /** `send` hands a content to the conversation, with the operation's quote. */
  execute(operation: ChatSendOperation, send: (content: MessageContent) => Promise<Message>): Promise<unknown>;
}

export function createChatTransport(
  conversation: Pick<ConversationVM, 'channel' | 'sendMessage' | 'editMessage' | 'findMessageWithMessageID'>,
  channelKey: string,
  handlers: PriorityRegistry<ChatSendOperationHandler>,
): ChatTransport {
  const { channel } = conversation;

  return async (operation) => {
    async function send(content: MessageContent): Promise<Message> {
      // The login may have ended during an upload. What hadn't gone out by then is kept for the next one.
      if (!channelKey.startsWith(`${ZERuv.loginInfo.uid}/`)) throw new Error('The login has ended');
      if (operation.sendTarget) {
        content.reply = buildReply(latestRecordOf(conversation, operation.sendTarget.replyMessage));
      }
      return sendMessage(conversation, content);
    }

    refuseIfDisbanded(channel);
    const handler = handlers.find(({ id }) => id === operation.kind);
    if (handler) return handler.execute(operation, send);

    switch (operation.kind) {
      case 'send_text':
        return send(Object.assign(new PlainTextContent(operation.text), { mention: operation.mention }));
      case 'send_media':
        return send(await prepareMediaContent(operation.attachment.file, channel));
      case 'send_rich_text':
        return send(await buildRichTextMixed(operation.parts, (file) => uploadImageBlock(file, channel)));
      case 'edit_text': {
        const { messageID, messageSeq, channel: where } = operation.sendTarget.replyMessage;
        const json = JSON.stringify(new PlainTextContent(operation.text).encodePayload());
        return conversation.editMessage(messageID, messageSeq, where.channelID, where.channelType, json);
      }
      default:
        throw new Error(`Conversation chat transport cannot execute ${operation.kind} without a handler`);
    }
  };
}

/** The name is the sender's public one: everybody reads the quote. What was revoked meanwhile isn't said again in it. */
function buildReply(message: Message): Reply {
  const { messageID, clientMsgNo, fromUID, remoteExtra } = message;
  const sender = getCurrentImChannelInfo({ channelID: fromUID, channelType: CHANNEL_TYPE_PERSON });
  return {
    // An own message that is still on its way has neither yet.
    get messageID() {
      return message.messageID;
    },
    get messageSeq() {
      return message.messageSeq;
    },
    clientMsgNo: messageID ? undefined : clientMsgNo,
    fromUID,
    fromName: webhookNameOf(message) ?? sender?.title ?? '',
    content: remoteExtra.revoke ? undefined : getEffectiveContent(message),
  };
}
