// What dictation is told of a conversation, so that it knows the names that may be spoken.
import { ZERuv } from '@/framework/app/ZERuv';
import { getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { isRealnameVerified } from '@/framework/people/displayName';
import { t } from '@/framework/text/i18n';
import type { ConversationVM } from '@/im/conversation/ConversationVM';
import type { MessageWrap } from '@/im/message/messageWrap';
import { CHANNEL_TYPE_GROUP, CHANNEL_TYPE_PERSON, CHANNEL_TYPE_THREAD, owningGroupOf } from '@/imClient/channelIds';
import { textOf } from '@/imClient/contents';
import type { ChannelInfo, Subscriber } from '@/imClient/records';
import type { VoiceChatContext } from '@/voice/clients/utterance';

/**
 * Serves twice: as the size up to which everyone is named, and as the cap on recent speakers above
 * it.
 */
const MAX_MEMBERS = 100;
const LAST_MESSAGES = 10;
const NAME_SEPARATOR = '，';

interface Names {
  name?: string;
  remark?: string;
  realName?: string;
  realnameVerified?: boolean;
}

export interface ChatContextInput {
  messages: readonly Pick<MessageWrap, 'fromUID' | 'from' | 'content'>[];
  subscribers: readonly Subscriber[];
  channelType: number;
  loginUID: string;
  channelInfo?: Pick<ChannelInfo, 'title' | 'orgData'>;
  groupName?: string;
  self: Names;
}

export async function collectChatContext(vm: ConversationVM): Promise<VoiceChatContext> {
  // Awaited first, because the member list and the user's own remark are read from the vm's
  // subscribers below.
  await vm.ensureSubscribersLoaded();
  const { uid, name, realName, realnameVerified } = ZERuv.loginInfo;
  const group = owningGroupOf(vm.channel);
  return buildChatContext({
    // What was taken back, or burns after reading, isn't passed on.
    messages: vm.messagesOfOrigin.filter(({ revoke, flame }) => !(revoke || flame)),
    subscribers: vm.subscribers,
    channelType: vm.channel.channelType,
    loginUID: uid,
    channelInfo: getCurrentImChannelInfo(vm.channel),
    groupName: group && getCurrentImChannelInfo(group)?.title,
    self: { name, remark: vm.subscriberWithUID(uid)?.remark, realName, realnameVerified },
  });
}

/**
 * Takes everything about the conversation from its input. A part that comes out empty becomes
 * undefined, not an empty string.
 */
export function buildChatContext(input: ChatContextInput): VoiceChatContext {
  const { messages, channelType, self } = input;
  // Counts from the end, so the messages must come oldest first. Content without a text property
  // still gives a line, with nothing after the colon.
  const said = messages
    .slice(-LAST_MESSAGES)
    .map(
      ({ from, fromUID, content }) => `[${from?.title || fromUID}]: ${'text' in content ? textOf(content.text) : ''}`,
    );
  // The Set works across members, so a name that two people share is listed once.
  const names = [...new Set(membersToName(input).flatMap(buildMemberNames))].join(NAME_SEPARATOR);
  return {
    channelType,
    chatContext: [headingOf(input), ...said].filter(Boolean).join('\n') || undefined,
    memberContext: names ? t('base.chatContext.members', { values: { names } }) : undefined,
    selfName: collectNames(self).join(NAME_SEPARATOR) || undefined,
  };
}

/**
 * A thread's heading joins the group text and the thread text with "- ", and if one of them is
 * missing the other stands alone. A group is titled by groupName, not by channelInfo.
 */
function headingOf({ channelType, channelInfo, groupName }: ChatContextInput): string {
  const named = (kind: 'direct' | 'group' | 'thread', name: string | undefined) =>
    name ? t(`base.chatContext.${kind}`, { values: { name } }) : '';
  const title = channelInfo?.title.trim();
  // An empty or blank title falls back to the remark.
  if (channelType === CHANNEL_TYPE_PERSON) return named('direct', title || channelInfo?.orgData.remark?.trim());
  const thread = channelType === CHANNEL_TYPE_THREAD ? named('thread', title) : '';
  return [named('group', groupName), thread].filter(Boolean).join('- ');
}

/** Of a large group only those who spoke last. */
function membersToName({ channelType, subscribers, messages, loginUID }: ChatContextInput): Subscriber[] {
  if (channelType !== CHANNEL_TYPE_GROUP && channelType !== CHANNEL_TYPE_THREAD) return [];
  const others = subscribers.filter(({ uid, isDeleted }) => uid !== loginUID && !isDeleted);
  // The limit is held against the full list, including the user and deleted people: 100
  // subscribers are still all named, while 101 are narrowed to the speakers.
  if (subscribers.length <= MAX_MEMBERS) return others;
  const senders = messages.map(({ fromUID }) => fromUID).filter((uid) => uid && uid !== loginUID);
  // A Set keeps the first occurrence, so reversing beforehand ranks people by their latest
  // message: u1, u2, u1, u3 becomes u3, u1, u2. The slice then drops those who have been silent
  // longest. The reversal is in place but touches just the array that filter made, not the
  // caller's messages.
  const latest = new Set([...new Set(senders.reverse())].slice(0, MAX_MEMBERS));
  // The result keeps the order of the subscriber list, and senders who aren't in it fall away.
  return others.filter(({ uid }) => latest.has(uid));
}

function buildMemberNames({ name, remark, orgData }: Subscriber): string[] {
  const realnameVerified =
    orgData?.robot !== 1 && isRealnameVerified({ realname_verified: orgData?.realname_verified });
  return collectNames({ name, remark, realName: orgData?.real_name, realnameVerified });
}

function collectNames({ name, remark, realName, realnameVerified }: Names): string[] {
  // Real name, then remark, then name. Trimming comes before the Set, so "Bo" and "Bo " count as
  // one. A realnameVerified that is undefined counts as not verified.
  const names = [realnameVerified === true ? realName : '', remark, name].map((text) => textOf(text).trim());
  return [...new Set(names)].filter(Boolean);
}
