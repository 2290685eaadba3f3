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
import type { Unsubscribe } from '@/imClient/listeners';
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

/**
 * One try to replace the IM client's conversations by the service's, together with what has arrived in the meantime.
 * False when it was overtaken, or when a change that went by may be lost in it: it has to be made again.
 */
export async function attemptSync({ im, signal, onCommit }: Attempt): Promise<boolean> {
  const authorityRevision = spaceUnreadStore.getAuthorityRevision();
  const journal = new SyncJournal(im.conversationManager.conversations);
  const infos = noteInfos(im);
  const losses = noteLosses(im);
  const stopNoting = [
    im.conversationManager.addConversationListener(journal.note),
    noteRecounts(im, journal),
    infos.stop,
    losses.stop,
  ];

  try {
    const pinnedRequest = ZERuv.shared.currentSpaceId ? loadPinned() : undefined;
    const result = await syncCurrentImConversations({ canCommit: () => !signal.aborted, deferCommit: true });
    if (!result) return false;
    infos.bringBack();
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
    return !losses.concern(list);
  } finally {
    for (const stop of stopNoting) stop();
  }
}

/** A count that was confirmed changes no conversation, so the journal doesn't hear of it by itself. */
function noteRecounts(im: ImClient, journal: SyncJournal): Unsubscribe {
  return im.chatManager.addCommandListener((command) => {
    const clear = readUnreadClear(command, pageScope);
    const conversation = clear && im.conversationManager.findConversation(clear);
    if (conversation) journal.noteRecount(conversation, clear.upToSeq);
  });
}

/** Users and groups that are heard of during the sync, whose answer writes its own records over them. */
function noteInfos(im: ImClient) {
  const known = new Set(im.conversationManager.conversations.map(({ channelInfo }) => channelInfo));
  const newer = new Map<string, ChannelInfo>();

  return {
    stop: addImChannelInfoListener(im, (info) => newer.set(info.channel.getChannelKey(), info)),

    /** To be called once the answer is there. Only then does it show which pictures have changed. */
    bringBack(): void {
      for (const info of newer.values()) {
        const { channel, online, lastOffline } = info;
        // Whoever came or went is noted in the record that was there, of which all else is no newer than the answer.
        const isPresence = channel.channelType === CHANNEL_TYPE_PERSON && known.has(info);
        const answered = isPresence && getImChannelInfo(im, channel);
        setImChannelInfoCache(im, answered ? { ...answered, online, lastOffline } : info);
      }
      for (const before of known) {
        const now = before && getImChannelInfo(im, before.channel);
        if (now && isDrawnAnew(before, now)) ZERuv.shared.changeChannelAvatarTag(now.channel);
      }
    },
  };
}

/** The service draws a group's picture, and tells of a new one only once. What one of the records lacks says nothing. */
function isDrawnAnew(before: ChannelInfo, now: ChannelInfo): boolean {
  const hasChanged = (field: string) => {
    const [was, is] = [before.orgData[field], now.orgData[field]];
    return was !== undefined && is !== undefined && String(was) !== String(is);
  };
  if (now.channel.channelType !== CHANNEL_TYPE_GROUP) return false;
  return before.title !== now.title || ['avatar_text', 'avatar_color', 'is_upload_avatar'].some(hasChanged);
}

/** What these commands change is lost on a conversation or message that isn't known yet. */
const CHANGES = ['messageRevoke', 'unreadClear', 'conversationDeleted'];

/** Changes that went by during the sync, and of which its answer may know nothing. */
function noteLosses(im: ImClient) {
  /** Conversations that weren't here yet when a command came for them, or that were cleared. */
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
    if (!im.conversationManager.findConversation(channel)) missed.add(channel.getChannelKey());
  };
  const stopNoting = [
    im.chatManager.addCommandListener(noteCommand),
    onClearChannelMessages((cleared) => missed.add(channelKeyOf(cleared))),
    ZERuv.shared.addMessageDeleteListener(({ messageID }) => messageID && deleted.add(messageID)),
  ];
  const isOutdated = (message: Message) =>
    deleted.has(message.messageID) ||
    (!message.remoteExtra.revoke && revoked.has(message.messageID)) ||
    message.messageSeq > (edited.get(writerOf(message)) ?? Number.POSITIVE_INFINITY);

  return {
    stop(): void {
      for (const stop of stopNoting) stop();
    },

    /** Whether the list shows something as it was before one of them. */
    concern(list: readonly ImConversation[]): boolean {
      return list.some((each) => missed.has(each.channel.getChannelKey()) || lastMessagesOf(each).some(isOutdated));
    },
  };
}

const writerOf = ({ channel, fromUID }: Pick<Message, 'channel' | 'fromUID'>) =>
  `${channel.getChannelKey()} ${fromUID}`;

async function loadPinned(): Promise<PinnedChannel[] | undefined> {
  try {
    return await PinnedService.list();
  } catch (error) {
    console.warn('[im-conversations] failed to load pinned channels', error);
    return undefined;
  }
}
