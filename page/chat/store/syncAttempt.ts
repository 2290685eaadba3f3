import { ZERuv } from '@/framework/app/ZERuv';
import { onClearChannelMessages } from '@/im/conversation/clearChannelMessages';
import { pageScope } from '@/im/model/imScope';
import { isSpaceUnknown } from '@/im/model/spaceRules';
import { readUnreadClear } from '@/im/services/unreadClear';
import { applyPinnedThreadSnapshot, type PinnedChannel, PinnedService } from '@/im/sidebar/pins';
import { addImChannelInfoListener, getImChannelInfo, setImChannelInfoCache } from '@/imClient/cache/channelInfo';
import { CHANNEL_TYPE_GROUP, CHANNEL_TYPE_PERSON, channelKeyOf } from '@/imClient/channelIds';
import { textOf } from '@/imClient/contents';
import type { ImClient } from '@/imClient/ImClient';
import { lastMessagesOf } from '@/imClient/lastMessages';
import {
  Channel,
  type ChannelInfo,
  type CommandMessage,
  type ImConversation,
  lastSeqOf,
  type Message,
} from '@/imClient/records';
import { prepareCurrentImConversationSnapshot } from './conversationRules';
import { syncCurrentImConversations } from './conversationSync';
import { SyncJournal } from './mergeSync';
import { spaceUnreadStore } from './spaceUnreadStore';

interface Attempt {
  im: ImClient;
  /** Aborted by a newer one. */
  signal: AbortSignal;
  /** Runs in the same turn as the commit, so that no live event can come between the two lists. */
  onCommit(list: ImConversation[]): void;
}

/** What these commands change is lost on a conversation or message that isn't known yet. */
const CHANGES = ['messageRevoke', 'unreadClear', 'conversationDeleted'];

/**
 * One try to replace the IM client's conversations by the service's, together with what has arrived in the meantime.
 * False when it was overtaken, or has brought a conversation about which a command went by or that was cleared meanwhile,
 * or a message that was deleted or may have been edited: it has to be made again.
 */
export async function attemptSync({ im, signal, onCommit }: Attempt): Promise<boolean> {
  const authorityRevision = spaceUnreadStore.getAuthorityRevision();
  const journal = new SyncJournal(im.conversationManager.conversations);
  const newerInfos = new Map<string, ChannelInfo>();
  const knownInfos = new Set(im.conversationManager.conversations.map(({ channelInfo }) => channelInfo));
  const missed = new Set<string>();
  const revoked = new Set<string>();
  const deleted = new Set<string>();
  /** By channel and writer, the newest message that was here when they edited one of theirs. */
  const edited = new Map<string, number>();
  const noteCommand = (command: CommandMessage) => {
    const { cmd, param } = command.content;
    if (cmd === 'syncMessageExtra') {
      edited.set(writerOf(command), lastSeqOf(im.conversationManager.findConversation(command.channel)));
    }
    if (!CHANGES.includes(cmd)) return;
    if (cmd === 'messageRevoke') revoked.add(textOf(param.message_id));
    const channel = new Channel(textOf(param.channel_id), Number(param.channel_type));
    const conversation = im.conversationManager.findConversation(channel);
    const clear = readUnreadClear(command, pageScope);
    if (!conversation) missed.add(channel.getChannelKey());
    else if (clear) journal.noteRecount(conversation, clear.upToSeq);
  };
  const stopNoting = [
    im.chatManager.addCommandListener(noteCommand),
    im.conversationManager.addConversationListener(journal.note),
    onClearChannelMessages((cleared) => missed.add(channelKeyOf(cleared))),
    ZERuv.shared.addMessageDeleteListener(({ messageID }) => messageID && deleted.add(messageID)),
    addImChannelInfoListener(im, (info) => newerInfos.set(info.channel.getChannelKey(), info)),
  ];

  try {
    const pinnedRequest = ZERuv.shared.currentSpaceId ? loadPinned() : undefined;
    const result = await syncCurrentImConversations({ canCommit: () => !signal.aborted, deferCommit: true });
    if (!result) return false;
    // The answer has written its users and groups over them.
    for (const info of newerInfos.values()) {
      const { channel, online, lastOffline } = info;
      // Whoever came or went is noted in the record that was there, of which all else is no newer than the answer.
      const isPresence = channel.channelType === CHANNEL_TYPE_PERSON && knownInfos.has(info);
      const answered = isPresence && getImChannelInfo(im, channel);
      setImChannelInfoCache(im, answered ? { ...answered, online, lastOffline } : info);
    }
    for (const before of knownInfos) {
      const now = before && getImChannelInfo(im, before.channel);
      if (now && isDrawnAnew(before, now)) ZERuv.shared.changeChannelAvatarTag(now.channel);
    }
    const pinned = await pinnedRequest;
    if (!result.isCurrent()) return false;

    applyPinnedThreadSnapshot(result.conversations, pinned, im.conversationManager);
    const merged = journal.merge(result.conversations);
    const list = prepareCurrentImConversationSnapshot(merged);
    // The IM client goes on counting the messages of a group that may yet turn out to be listed.
    const undecided = merged.filter(({ channel }) => isSpaceUnknown(channel));
    if (!result.commit([...list, ...undecided])) return false;
    if (result.spaceMemberships) spaceUnreadStore.replaceMemberships(result.spaceMemberships);
    if (result.spaceUnreads) spaceUnreadStore.replaceTotals(result.spaceUnreads, authorityRevision);
    onCommit(list);
    const isOutdated = (message: Message) =>
      deleted.has(message.messageID) ||
      (!message.remoteExtra.revoke && revoked.has(message.messageID)) ||
      message.messageSeq > (edited.get(writerOf(message)) ?? Number.POSITIVE_INFINITY);
    return !list.some((each) => missed.has(each.channel.getChannelKey()) || lastMessagesOf(each).some(isOutdated));
  } finally {
    for (const stop of stopNoting) stop();
  }
}

const writerOf = ({ channel, fromUID }: Pick<Message, 'channel' | 'fromUID'>) =>
  `${channel.getChannelKey()} ${fromUID}`;

/** The service draws a group's picture, and tells of a new one only once. What one of the records lacks says nothing. */
function isDrawnAnew(before: ChannelInfo, now: ChannelInfo): boolean {
  const hasChanged = (field: string) => {
    const [was, is] = [before.orgData[field], now.orgData[field]];
    return was !== undefined && is !== undefined && String(was) !== String(is);
  };
  if (now.channel.channelType !== CHANNEL_TYPE_GROUP) return false;
  return before.title !== now.title || ['avatar_text', 'avatar_color', 'is_upload_avatar'].some(hasChanged);
}

async function loadPinned(): Promise<PinnedChannel[] | undefined> {
  try {
    return await PinnedService.list();
  } catch (error) {
    console.warn('[im-conversations] failed to load pinned channels', error);
    return undefined;
  }
}
