import { ZERuv } from '@/framework/app/ZERuv';
import { durableLocalStorage } from '@/framework/durable/durableStorage';
import { getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { forgetDraft, keepDraft, keptDraft } from '@/framework/leaving/kept/keptDrafts';
import { subscriberDisplayName } from '@/framework/people/displayName';
import type { ConversationVM } from '@/im/conversation/ConversationVM';
import { getEffectiveContent } from '@/im/message/effectiveContent';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { PlainTextContent } from '@/imClient/contents';
import { Channel, Message } from '@/imClient/records';
import { contentDigest, messageDigest } from '@/messages/digest/messageDigest';
import type { ComposerLink } from '../ComposerLink';
import type { FileMessageReference } from '../ConversationHandle';
import { type AddedMention, type ChatSendTarget, HandlerType } from '../contracts';
import { restoreSendTargetIfVacant } from '../sending/sendTarget';

const MAX_PARKED_REPLIES = 50;

/** The reply targets of conversations that were left with one, oldest first. */
const parkedReplies = new Map<string, ChatSendTarget & { hasDraft: boolean; mention: AddedMention | undefined }>();

/** Those that came with a reply, and go with it. */
const replyMentions = new WeakMap<ConversationVM, AddedMention>();

export function reply(vm: ConversationVM, composer: ComposerLink, message: Message, handlerType: number): void {
  const { fromUID } = message;
  takeBackMention(vm, composer);
  if (vm.channel.channelType !== CHANNEL_TYPE_PERSON && fromUID !== ZERuv.loginInfo.uid) {
    const added = mention(vm, composer, fromUID);
    if (added) replyMentions.set(vm, added);
  }
  if (handlerType === HandlerType.edit) {
    const content = getEffectiveContent(message);
    composer.insertText(
      content instanceof PlainTextContent ? (content.unmaskedText ?? content.text) : contentDigest(content),
    );
  }
  vm.currentHandlerType = handlerType;
  vm.currentReplyMessage = message;
  composer.focus();
}

export function cancelReply(vm: ConversationVM, composer: ComposerLink): void {
  takeBackMention(vm, composer);
  vm.currentReplyMessage = undefined;
}

function takeBackMention(vm: ConversationVM, composer: ComposerLink): void {
  const added = replyMentions.get(vm);
  if (added && vm.currentReplyMessage) composer.live?.takeBackMention(added);
  replyMentions.delete(vm);
}

/** A recalled answer is about to come back into the composer. Beside what is there already, it answers nothing. */
export function replyAgain(vm: ConversationVM, composer: ComposerLink, { channel, content: { reply } }: Message): void {
  const { live } = composer;
  const isEmpty = live && !live.text().trim() && live.getAttachmentFiles().length === 0;
  // What was forwarded here quotes another chat, and has no place in this one.
  if (!isEmpty || !reply?.messageSeq) return;
  const { messageID, messageSeq, fromUID, content } = reply;
  const standIn = Object.assign(new Message(channel, content), { messageID, messageSeq, fromUID });
  // The service leaves out what was recalled.
  standIn.remoteExtra.revoke = !content;
  const replyMessage = vm.findMessageWithMessageID(messageID)?.message ?? standIn;
  restoreSendTargetIfVacant(vm, { replyMessage, handlerType: HandlerType.reply });
}

/** By the name that the group knows, never by the viewer's remark: everybody reads it. */
export function mention(vm: ConversationVM, composer: ComposerLink, uid: string): AddedMention | undefined {
  const person = getCurrentImChannelInfo({ channelID: uid, channelType: CHANNEL_TYPE_PERSON });
  return composer.live?.addMention(uid, subscriberDisplayName(vm.subscriberWithUID(uid)) || person?.title || '');
}

/** The loaded message, else enough of one to be quoted. */
export function messageOfReference(vm: ConversationVM, reference: FileMessageReference): Message {
  const { messageId: messageID, messageSeq, fromUID, channelId, channelType, conversationDigest } = reference;
  const standIn = new Message(new Channel(channelId, channelType), new PlainTextContent(conversationDigest));
  return vm.findMessageWithMessageID(messageID)?.message ?? Object.assign(standIn, { messageID, messageSeq, fromUID });
}

export function parkReply(key: string, vm: ConversationVM, hasDraft: boolean): void {
  const { currentReplyMessage: replyMessage, currentHandlerType: handlerType } = vm;
  if (replyMessage) parkedReplies.set(key, { replyMessage, handlerType, hasDraft, mention: replyMentions.get(vm) });
  else parkedReplies.delete(key);
  const [oldest] = parkedReplies.keys();
  if (oldest && parkedReplies.size > MAX_PARKED_REPLIES) parkedReplies.delete(oldest);
}

/** Once a text was begun, only the draft tells whether the answer is still in progress: another device may have sent it. */
export function resumeReply(key: string, vm: ConversationVM, hasDraft: boolean): void {
  const parked = parkedReplies.get(key);
  if (hasDraft || parked?.hasDraft === false) restoreSendTargetIfVacant(vm, parked ?? keptReply(key, vm));
  if (parked?.mention) replyMentions.set(vm, parked.mention);
  parkedReplies.delete(key);
}

/** Keeps what the reply bar shows over a reload. Answers how to stop. */
export function keepReply(key: string, vm: ConversationVM): () => void {
  let kept: Message | undefined;
  function keep(): void {
    kept = vm.currentReplyMessage;
    if (!kept?.messageID) {
      forgetDraft(keptUnder(key), durableLocalStorage);
      return;
    }
    const { messageID: messageId, messageSeq, fromUID, channel } = kept;
    const { channelID: channelId, channelType } = channel;
    const conversationDigest = messageDigest(kept);
    const reference = { messageId, messageSeq, fromUID, channelId, channelType, conversationDigest };
    const draft = JSON.stringify({ reference, handlerType: vm.currentHandlerType });
    keepDraft(keptUnder(key), { draft, replaces: '' }, durableLocalStorage);
  }
  keep();
  return vm.addListener(() => vm.currentReplyMessage === kept || keep());
}

function keptReply(key: string, vm: ConversationVM): ChatSendTarget | undefined {
  const kept = keptDraft(keptUnder(key), durableLocalStorage);
  if (!kept) return undefined;
  const { reference, handlerType } = JSON.parse(kept.draft);
  return { replyMessage: messageOfReference(vm, reference), handlerType };
}

const keptUnder = (key: string) => `${key}/reply`;
