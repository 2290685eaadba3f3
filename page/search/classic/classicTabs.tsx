/*
 * Shows the lists of one ClassicSearch in tabs for people, groups, files and the messages of a
 * single conversation. Each tab listens to the search, picks its list and either renders rows or
 * leaves it to NoRows to say why there are none. The remaining props go through to the rows
 * unchanged. Two wrappers around ResultList hold what the tabs share: ids, row heights and, for
 * messages, the loading of further pages.
 */
import { memo } from 'react';
import { useI18n } from '@/framework/text/I18nProvider';
import { useListener } from '@/framework/viewModel/useViewModel';
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import type { LegacyChannelHit, LegacyFriendHit, LegacyMessageHit } from '../service/legacyRecords';
import { ResultList, type ResultListProps } from '../workspace/ResultList';
import { SearchEmpty, SearchLoading } from '../workspace/SearchStates';
import type { ClassicSearch } from './ClassicSearch';
import { ItemContacts, ItemFile, ItemGroup, ItemMessage } from './classicRows';

/**
 * For people and groups, whose rows have a name alone. Files and messages have a second line and
 * take the larger height.
 */
const ONE_LINE_ROW = 48;
const TWO_LINE_ROW = 56;

interface TabProps<Hit> {
  search: ClassicSearch;
  keyword: string;
  /**
   * Passed on to the rows, where it decides whether unknown people are looked up.
   */
  isActive: boolean;
  onClick(hit: Hit): void;
}

const idOfChannel = (hit: LegacyChannelHit) => hit.channel_id;
const idOfMessage = (hit: LegacyMessageHit) => hit.message_idstr;

export const TabContacts = memo(function TabContacts({ search, ...row }: TabProps<LegacyFriendHit>) {
  const { t } = useI18n();
  // The search is one object that changes inside, so memo sees equal props; without listening the
  // tab would keep showing old rows.
  useListener(search);
  if (search.friends.length === 0) return <NoRows search={search} />;
  return (
    <ChannelList label={t('base.globalSearch.tab.contacts')} search={search} rows={search.friends}>
      {(hit) => <ItemContacts {...row} hit={hit} />}
    </ChannelList>
  );
});

export const TabGroup = memo(function TabGroup({ search, ...row }: TabProps<LegacyChannelHit>) {
  const { t } = useI18n();
  useListener(search);
  // The groups of an earlier query stay on screen until the new first page arrives, so this is
  // about the list and not about the current keyword.
  if (search.groups.length === 0) return <NoRows search={search} />;
  return (
    <ChannelList label={t('base.globalSearch.tab.groups')} search={search} rows={search.groups}>
      {(hit) => <ItemGroup {...row} hit={hit} />}
    </ChannelList>
  );
});

export const TabFile = memo(function TabFile({ search, ...row }: TabProps<LegacyMessageHit>) {
  const { t } = useI18n();
  useListener(search);
  // Until the answer for this tab is there, the list is that of another and holds every kind of message.
  const files = search.messages.filter(({ payload }) => payload?.type === MessageContentTypeConst.file);
  // Passes its own hint, so that an empty answer speaks of files instead of using the general
  // text.
  if (files.length === 0) return <NoRows search={search} hint={t('base.globalSearch.files.noResults')} />;
  return (
    <MessageList label={t('base.globalSearch.tab.files')} search={search} rows={files}>
      {(hit) => <ItemFile {...row} hit={hit} />}
    </MessageList>
  );
});

/** The messages of the one conversation that is searched. */
export const TabAll = memo(function TabAll({ search, ...row }: TabProps<LegacyMessageHit>) {
  const { t } = useI18n();
  useListener(search);
  // Nothing has been typed and no answer is current, so an invitation to search is shown where
  // NoRows would show loading.
  if (!search.isCurrent && !row.keyword)
    return <SearchEmpty queryStarted={false} emptyHint={t('base.globalSearch.startHint')} />;
  if (search.messages.length === 0) return <NoRows search={search} />;
  return (
    <>
      <h3 className="vz-global-search__heading">{t('base.globalSearch.messages')}</h3>
      <MessageList label={t('base.globalSearch.messages')} search={search} rows={search.messages}>
        {(hit) => <ItemMessage {...row} hit={hit} />}
      </MessageList>
    </>
  );
});

type ListProps<Hit> = Pick<ResultListProps<Hit>, 'label' | 'rows' | 'children'> & { search: ClassicSearch };

// By their keys both lists begin at the top for every keyword.

function ChannelList<Hit extends LegacyChannelHit>({ search, ...list }: ListProps<Hit>) {
  // The key is the keyword answered, not the one typed. While a new request is under way the list
  // keeps its place, and it is mounted anew once the answer is there.
  return <ResultList key={search.listedKeyword} {...list} keyOf={idOfChannel} rowHeight={ONE_LINE_ROW} />;
}

/**
 * Unlike people and groups, messages come in pages, so nearing the end asks for more.
 */
function MessageList({ search, ...list }: ListProps<LegacyMessageHit>) {
  return (
    <ResultList
      key={search.listedKeyword}
      {...list}
      keyOf={idOfMessage}
      rowHeight={TWO_LINE_ROW}
      onNearEnd={search.loadMore}
    />
  );
}

/** A failure is told above the tabs' content. */
function NoRows({ search, hint }: { search: ClassicSearch; hint?: string }) {
  if (search.failed) return null;
  // An empty list means "no results" only once it answers the latest query; before that it is
  // still loading.
  return search.isCurrent ? <SearchEmpty queryStarted noResultsHint={hint} /> : <SearchLoading />;
}
