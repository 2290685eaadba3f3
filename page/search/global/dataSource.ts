/*
 * Builds the object through which the filter panels and the message search reach people,
 * conversations, documents, drive files and file types. Senders from searches and message pages
 * gather in one cache per data source, so a uid chosen earlier can still be shown by name. File
 * types are shared by all data sources. People and conversations combine what the service returns
 * with what the app already holds, so a failed request shortens these lists rather than failing
 * the search.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { createAsyncCache } from '@/framework/requests/asyncCache';
import { i18n } from '@/framework/text/i18n';
import { getImChannelDisplayName, personName } from '@/im/channels/channelName';
import { CHANNEL_TYPE_GROUP, CHANNEL_TYPE_THREAD, channelKeyOf } from '@/imClient/channelIds';
import type { GlobalSearchDataSource } from '../service/dataSources';
import type { FileTypeCategory, SearchChannelOption, SearchSender } from '../service/searchRecords';
import { SearchService } from '../service/searchService';
import { matchesSender, PAGE_SIZE_SENDERS, SenderCache, selfSender } from '../service/senders';

/**
 * Applied after the text filter, so a narrower query can still reach conversations beyond the
 * first 60.
 */
const MAX_CHANNEL_OPTIONS = 60;

/** For the life of the page, by the language of their labels. */
const fileTypeCategories = createAsyncCache<FileTypeCategory[]>({ ttlMs: Number.POSITIVE_INFINITY });

/** What the panels of one search dialog know of people and conversations, and their way to the service. */
export function createGlobalSearchApiDataSource(service = SearchService.shared): GlobalSearchDataSource {
  const senders = new SenderCache();
  const getSelfUid = () => ZERuv.loginInfo.uid ?? '';
  // The user is known from the start, before any search has answered.
  senders.add([selfSender()]);

  return {
    getSelfUid,
    getSenders: senders.getSenders,
    getSender: senders.getSender,
    searchChannels: loadReadableChannelOptions,
    searchDocs: (query) => service.searchDocs(query),
    searchDrive: (query, signal) => service.searchDrive(query, signal),

    // The result is picked from the cache, and so follows its order, not that of the answer. A
    // found sender is kept even when the query matches none of the names known here.
    async searchSenders(query) {
      const found = await loadSenderCandidates(query.trim());
      senders.add(found);
      // The service's list knows more names of somebody than the one that shows.
      const isWanted = (sender: SearchSender) => found.includes(sender) || matchesSender(sender, query);
      const matching = senders.getSenders().filter(isWanted);
      return matching.slice(0, PAGE_SIZE_SENDERS);
    },

    async searchMessages(query) {
      const page = await service.searchGlobalMessages(query, getSelfUid());
      // Lets the sender filter offer people met in the results, page after page.
      senders.add(page.items.map(({ sender }) => sender));
      return page;
    },

    getFileTypeCategories: () => fileTypeCategories.get(i18n.getLocale(), () => service.getGlobalFileTypes()),
  };
}

/** Those whom the service finds, then the contacts at hand, which also serve when it fails. */
async function loadSenderCandidates(query: string): Promise<SearchSender[]> {
  const { commonDataSource, contactsList } = ZERuv.dataSource;
  // A failed request counts as no friends found, which leaves the contacts.
  const found = (await commonDataSource.searchFriends(query).catch(() => [])).map((info) => {
    const uid = info.channel.channelID;
    return { uid, name: personName(uid, getImChannelDisplayName(info)) || uid };
  });
  // The service has already matched its own finds; the contact list is complete and must be
  // filtered here. A remark takes precedence over the name, and the uid stands in when no name is
  // left.
  const contacts = contactsList
    .map(({ uid, name, remark }) => ({ uid, name: personName(uid, remark || name) || uid }))
    .filter((contact) => matchesSender(contact, query));
  // The service's entries come first, so for a uid in both lists its name wins.
  return firstOfEach([...found, ...contacts], ({ uid }) => uid).slice(0, PAGE_SIZE_SENDERS);
}

/** The groups and threads of the conversation list, then the saved groups. */
async function loadReadableChannelOptions(query: string): Promise<SearchChannelOption[]> {
  const saved = await ZERuv.dataSource.channelDataSource.groupSaveList().catch(() => []);
  // Read after the wait for the saved groups, so the conversations are those present at that
  // moment.
  const listed = currentImRuntime()
    .conversationManager.conversations.map(({ channel }) => ({ channel, info: getCurrentImChannelInfo(channel) }))
    .filter(({ channel }) => [CHANNEL_TYPE_GROUP, CHANNEL_TYPE_THREAD].includes(channel.channelType));
  const all = [...listed, ...saved.map((info) => ({ channel: info.channel, info }))];
  const wanted = query.trim().toLowerCase();
  // A saved group that is also in the conversation list appears once, at its place there. An empty
  // query matches every name.
  return firstOfEach(all, ({ channel }) => channelKeyOf(channel))
    .map(({ channel, info }) => ({ channel, name: getImChannelDisplayName(info) || channel.channelID }))
    .filter(({ name }) => name.toLowerCase().includes(wanted))
    .slice(0, MAX_CHANNEL_OPTIONS)
    .map(({ channel, name }) => ({
      channelId: channel.channelID,
      channelType: channel.channelType,
      name,
    }));
}

/**
 * Keeps the first item of each key and the order: keys a, b, a give the first a and b. Set.add
 * returns the set, which is truthy, so a new key passes the filter while being recorded.
 */
function firstOfEach<Item>(items: Item[], keyOf: (item: Item) => string): Item[] {
  const seen = new Set<string>();
  return items.filter((item) => !seen.has(keyOf(item)) && seen.add(keyOf(item)));
}
