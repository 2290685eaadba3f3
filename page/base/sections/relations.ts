/*
 * Removes friends and changes the blacklist. Both functions await the service first, so when it
 * refuses, the call rejects and nothing on this side has changed.
 */
import { hideCurrentImConversation } from '@/chat/store/currentImConversations';
import { clearChannelSettingMessages } from '@/contacts/operations/leave';
import { ZERuv } from '@/framework/app/ZERuv';
import { EndpointID } from '@/framework/registry/endpointKeys';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { Channel } from '@/imClient/records';
import { inBackground, refetchChannelInfo } from '../listeners/backgroundWork';

/** Fails only while the two are still friends: what follows the removal is tidying up, in every window of the user's. */
export async function removeFriend(uid: string): Promise<void> {
  await ZERuv.dataSource.commonDataSource.deleteFriend(uid);
  const channel = new Channel(uid, CHANNEL_TYPE_PERSON);
  // The conversation is deleted only after its messages have been cleared. A failure of either
  // step is logged and goes no further, so the chat is still hidden and the channel refetched
  // below.
  await clearChannelSettingMessages(channel)
    .then(() => ZERuv.conversationProvider?.deleteConversation(channel))
    .catch((error) => console.warn('[base] the chat with a former friend could not be cleared', error));
  hideCurrentImConversation(channel);
  ZERuv.endpointManager.invoke(EndpointID.clearChannelMessages, channel);
  refetchChannelInfo(channel);
}

export async function setBlacklisted(uid: string, blacklisted: boolean): Promise<void> {
  const { dataSource } = ZERuv;
  await (blacklisted
    ? dataSource.commonDataSource.blacklistAdd(uid)
    : dataSource.commonDataSource.blacklistRemove(uid));
  // Marks the contact at once, without waiting for the sync, which runs on in the background.
  dataSource.setBlacklisted(uid, blacklisted);
  inBackground('contacts sync', dataSource.contactsSync());
}
