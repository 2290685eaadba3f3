// Only the service can send a command: the IM client never reads one out of a message.
import {
  findCurrentImConversation,
  hideCurrentImConversation,
  notifyCurrentImConversationListeners,
  syncCurrentImConversationExtra,
} from '@/chat/store/currentImConversations';
import { ZERuv } from '@/framework/app/ZERuv';
import { getCurrentImChannelInfo, notifyCurrentImChannelInfoListeners } from '@/framework/im/currentImChannels';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { FriendApplyState } from '@/framework/people/friendApplies';
import { EndpointCategory } from '@/framework/registry/endpointKeys';
import { isCommandOfOtherSpace } from '@/im/model/spaceRules';
import { TypingManager } from '@/im/services/typingManager';
import { applyUnreadClear } from '@/im/services/unreadClear';
import { CHANNEL_TYPE_GROUP, CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { finiteNumberOf, textOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';
import { lastMessagesOf } from '@/imClient/lastMessages';
import { Channel, type CommandMessage, ConversationAction } from '@/imClient/records';
import { playFriendRequestTone } from '../alerts/tone';
import { quickMuteStore } from '../quickMute/quickMuteStore';
import { noteSpaceRead } from '../unread/incomingSpaceUnread';
import { catchUp, inBackground, refetchChannelInfo, resyncMembers } from './backgroundWork';
import { renewPreview } from './editedPreview';

type Handler = (param: JsonObject, command: CommandMessage) => void;

/**
 * Payload fields are untyped, so both are converted here before anything compares or looks up the
 * channel.
 */
const channelIn = (param: JsonObject) => new Channel(textOf(param.channel_id), Number(param.channel_type));
const person = (uid: unknown) => new Channel(textOf(uid), CHANNEL_TYPE_PERSON);
const group = (groupNo: unknown) => new Channel(textOf(groupNo), CHANNEL_TYPE_GROUP);

/**
 * Keyed by the command's name as it arrives. Handlers return nothing and are not awaited, so those
 * that start requests hand them to the background helpers, which log failures.
 */
const HANDLERS: Record<string, Handler> = {
  'user.notification_pause.changed': (param) => quickMuteStore.applyRemoteCMD(param),
  channelUpdate: (param) => refetchChannelInfo(channelIn(param)),
  typing: (param) => TypingManager.shared.addTyping(channelIn(param), textOf(param.from_uid), textOf(param.from_name)),
  groupAvatarUpdate,
  // The first call needs the whole command, the second only its payload.
  unreadClear(param, command) {
    applyUnreadClear(command);
    noteSpaceRead(param);
  },
  conversationDeleted,
  friendRequest,
  friendAccept,
  friendDeleted: resyncContacts,
  // The promise is dropped on purpose: for a large group it first rests for a while, and no other
  // command should wait for that.
  memberUpdate: (param) => void resyncMembers(group(param.group_no)),
  onlineStatus,
  syncConversationExtra: () => catchUp('conversation extra sync', syncCurrentImConversationExtra),
  // Unlike its neighbours it does not go through `catchUp`, so a failure is logged here and not
  // asked for again.
  syncMessageExtra: (_, { channel, fromUID }) => inBackground('preview sync', renewPreview(channel, fromUID)),
  syncReminders: () => catchUp('reminder sync', () => currentImRuntime().reminderManager.sync()),
  messageRevoke,
  userAvatarUpdate,
};

export function onCommand(command: CommandMessage): void {
  const { cmd, param } = command.content;
  // Only own keys count. A command named 'toString' would otherwise find the method that each
  // object inherits. Unknown commands are ignored.
  if (Object.hasOwn(HANDLERS, cmd)) HANDLERS[cmd]?.(param, command);
}

/** Without its space, only the service can tell whether a person's row has gone from this one. */
function conversationDeleted(param: JsonObject): void {
  const channel = channelIn(param);
  const isPerson = channel.channelType === CHANNEL_TYPE_PERSON;
  // Only a person's row depends on the space. A group's row is hidden whatever space the command
  // names.
  if (isPerson && isCommandOfOtherSpace(param, ZERuv.shared)) return;
  // With a current space but none in the command, the row is left alone and the list is declared
  // outdated. In the other cases it is hidden here, with the sequence number from the command.
  if (isPerson && ZERuv.shared.currentSpaceId && !param.space_id) ZERuv.mittBus.emit('conversations-outdated');
  else hideCurrentImConversation(channel, finiteNumberOf(param.message_seq));
}

function messageRevoke(param: JsonObject, { channel, fromUID }: CommandMessage): void {
  const conversation = findCurrentImConversation(channel);
  if (!conversation) return;
  // Ids are compared as text, so a numeric 42 matches '42'. Messages without an id are skipped, as
  // they could match nothing meaningful.
  const revoked = lastMessagesOf(conversation).filter(
    ({ messageID }) => messageID && messageID === String(param.message_id),
  );
  for (const message of revoked) {
    message.remoteExtra.revoke = true;
    message.remoteExtra.revoker = fromUID;
    // The message is changed in place and stays the same object, so the higher revision is what
    // shows that it differs.
    message.revision++;
  }
  // A revoked message that is not among the conversation's last ones does not alter its row, so
  // nobody is notified.
  if (revoked.length > 0) notifyCurrentImConversationListeners(conversation, ConversationAction.update);
}

function groupAvatarUpdate(param: JsonObject): void {
  const channel = group(param.group_no);
  // The tag changes at once and does not wait for the fetch, which may take several attempts.
  ZERuv.shared.changeChannelAvatarTag(channel);
  refetchChannelInfo(channel);
}

function userAvatarUpdate(param: JsonObject): void {
  ZERuv.shared.changeChannelAvatarTag(person(param.uid));
  ZERuv.dataSource.notifyContactsChange();
}

function onlineStatus(param: JsonObject): void {
  const info = getCurrentImChannelInfo(person(param.uid));
  // Whatever shows somebody asks for them. After an outage thousands come back, whom this page may never show.
  if (!info) return;
  // Only the number 1 means online. Anything else, a missing field included, counts as offline.
  info.online = param.online === 1;
  // In seconds, while the clock gives milliseconds: 1,700,000,000,000 becomes 1,700,000,000.
  if (!info.online) info.lastOffline = Date.now() / 1000;
  notifyCurrentImChannelInfoListeners(info);
}

function friendRequest(param: JsonObject, { timestamp }: CommandMessage): void {
  // A request for another space is dropped before it is recorded, so it plays no tone either.
  if (isCommandOfOtherSpace(param, ZERuv.shared)) return;
  ZERuv.shared.addFriendApply({
    uid: textOf(param.apply_uid),
    to_name: textOf(param.apply_name),
    status: FriendApplyState.apply,
    remark: textOf(param.remark),
    token: textOf(param.token),
    unread: true,
    createdAt: timestamp,
  });
  // Comes after the request is recorded, and a tone that fails to play leaves just a warning.
  inBackground('friend request tone', playFriendRequestTone());
}

function friendAccept(param: JsonObject): void {
  // Without this uid nothing happens at all, not even the sync of contacts.
  if (!param.to_uid) return;
  if (param.from_uid) refetchChannelInfo(person(param.from_uid));
  // Stands before the search for the request, because the contacts have changed even if no request
  // is known here.
  resyncContacts();
  const request = ZERuv.shared.getFriendApplys().find(({ uid }) => uid === param.to_uid);
  if (!request) return;
  // Stores a changed copy first and tells the listeners after, so that they read the accepted
  // state.
  ZERuv.shared.updateFriendApply({ ...request, unread: false, status: FriendApplyState.accepted });
  ZERuv.endpointManager.invokes(EndpointCategory.friendApplyDataChange);
}

function resyncContacts(): void {
  catchUp('contacts sync', async () => {
    // Inside the repeated part, so each new attempt also forgets the friends before it syncs.
    ZERuv.dataSource.commonDataSource.forgetFriends();
    await ZERuv.dataSource.contactsSync();
  });
}
