/*
 * Connects the search of one conversation to the services and keeps a cache of senders that both
 * kinds of search fill. A search for senders takes the two people of a direct chat from local
 * data, and asks the service for the members of a group or of the group that owns a thread. A
 * search for messages adds the senders of its hits, so that getSender can name them afterwards.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { getCurrentImChannelInfo, getCurrentImChannelSubscribers } from '@/framework/im/currentImChannels';
import { getImChannelDisplayName, memberName } from '@/im/channels/channelName';
import { CHANNEL_TYPE_PERSON, type ChannelRef, owningGroupOf, stripSpacePrefix } from '@/imClient/channelIds';
import type { ChannelSearchDataSource } from '../service/dataSources';
import type { SearchSender } from '../service/searchRecords';
import { SearchService } from '../service/searchService';
import { matchesSender, PAGE_SIZE_SENDERS, SenderCache, selfSender } from '../service/senders';

/** The search of one conversation, which remembers the senders that it has met. */
export function createChannelSearchApiDataSource(channel: ChannelRef): ChannelSearchDataSource {
  const senders = new SenderCache();
  return {
    getSenders: senders.getSenders,
    getSender: senders.getSender,

    async searchSenders(query) {
      if (channel.channelType === CHANNEL_TYPE_PERSON) {
        // Added on every search, so the two are there even before a message was found. The filter
        // then runs over the whole cache.
        senders.add([selfSender(), peerOf(channel)]);
        return senders.getSenders().filter((sender) => matchesSender(sender, query));
      }
      const group = owningGroupOf(channel);
      // Without an owning group there is nobody to ask, so the known senders are returned whatever
      // the query is.
      if (!group) return senders.getSenders();
      const members = await membersOf(group, query);
      senders.add(members);
      return members;
    },

    async searchMessages(query) {
      const page = await SearchService.shared.searchChannelMessages(query);
      senders.add(page.items.map((item) => item.sender));
      return page;
    },
  };
}

function peerOf(chat: ChannelRef): SearchSender {
  // The chat's id may name its space too, which a sender's never does.
  const uid = stripSpacePrefix(chat.channelID);
  return {
    uid,
    name: getImChannelDisplayName(getCurrentImChannelInfo(chat)) || uid,
    avatarUrl: ZERuv.shared.avatarUser(uid),
  };
}

async function membersOf(group: ChannelRef, query: string): Promise<SearchSender[]> {
  // Just the first page is ever requested, so a member beyond it is found by a narrower keyword.
  const wanted = { keyword: query.trim(), page: 1, limit: PAGE_SIZE_SENDERS };
  const found = await ZERuv.dataSource.channelDataSource.subscribers(group, wanted);
  // The service doesn't search by the viewer's remarks.
  const known = wanted.keyword ? getCurrentImChannelSubscribers(group) : [];
  const members = [...found, ...known.filter((member) => matchesSender(member, query))];
  // A Map keeps the last entry for a uid, so a member found both ways appears once, with the
  // locally known data in place of the service's.
  return [...new Map(members.map((member) => [member.uid, member])).values()].map((member) => ({
    uid: member.uid,
    name: memberName(member),
    avatarUrl: member.avatar,
  }));
}
