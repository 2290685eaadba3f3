/*
 * Provides the searchable selects for senders, members and conversations. Each holds only its
 * typed query; the chosen values belong to the caller, who gets a new list through onChange when
 * an option is toggled. People are chosen by uid and named through the data source, whereas
 * conversations are chosen as whole records that carry their own name.
 */
import { useState } from 'react';
import { useI18n } from '@/framework/text/I18nProvider';
import { FilterSearchSelect, senderOption } from '../../filters/FilterSearchSelect';
import { toggled } from '../../filters/filterRules';
import { useOptionSearch } from '../../filters/useOptionSearch';
import type { GlobalSearchDataSource } from '../../service/dataSources';
import type { SearchChannelOption } from '../../service/searchRecords';
import { conversationKey } from './globalFilterRules';

interface SelectProps<Value> {
  dataSource: GlobalSearchDataSource;
  chosen: Value[];
  onChange(chosen: Value[]): void;
}

export function SenderSelect({ dataSource, chosen, onChange }: SelectProps<string>) {
  const { t } = useI18n();
  const [query, setQuery] = useState('');
  // Known senders are offered as long as the search has given no answer. An answer without hits is
  // an empty list, not undefined, and so stays empty.
  const senders = useOptionSearch(dataSource.searchSenders, query) ?? dataSource.getSenders();
  const placeholder = t('base.channelSearch.filter.senderPlaceholder');
  return (
    <FilterSearchSelect
      title={t('base.channelSearch.filter.sender')}
      placeholder={placeholder}
      emptyHint={placeholder}
      query={query}
      onQueryChange={setQuery}
      options={senders.map(senderOption)}
      selected={chosen.map(dataSource.getSender).map(senderOption)}
      onToggle={(uid) => onChange(toggled(chosen, uid))}
    />
  );
}

/** The user is in all of their conversations, so they aren't offered. */
export function MemberSelect({ dataSource, chosen, onChange }: SelectProps<string>) {
  const { t } = useI18n();
  const [query, setQuery] = useState('');
  // Unlike the sender select, this one offers nobody before a search has answered.
  const people = useOptionSearch(dataSource.searchSenders, query) ?? [];
  return (
    <FilterSearchSelect
      title={t('base.globalSearch.filter.memberUid')}
      placeholder={t('base.globalSearch.filter.memberUidPlaceholder')}
      query={query}
      onQueryChange={setQuery}
      options={people.filter(({ uid }) => uid !== dataSource.getSelfUid()).map(senderOption)}
      selected={chosen.map(dataSource.getSender).map(senderOption)}
      onToggle={(uid) => onChange(toggled(chosen, uid))}
    />
  );
}

export function ChannelSelect({ dataSource, chosen, onChange }: SelectProps<SearchChannelOption>) {
  const { t } = useI18n();
  const [query, setQuery] = useState('');
  const found = useOptionSearch(dataSource.searchChannels, query) ?? [];

  // Only the option's id comes back, so the record is looked up again. Chosen ones are searched
  // first: a conversation that the current query no longer finds can still be removed, and toggled
  // gets the very record that is held. An unknown key changes nothing.
  function toggle(key: string) {
    const channel = [...chosen, ...found].find((each) => conversationKey(each) === key);
    if (channel) onChange(toggled(chosen, channel));
  }

  return (
    <FilterSearchSelect
      title={t('base.globalSearch.filter.channels')}
      placeholder={t('base.globalSearch.filter.channelsPlaceholder')}
      query={query}
      onQueryChange={setQuery}
      options={found.map(channelOption)}
      selected={chosen.map(channelOption)}
      onToggle={toggle}
    />
  );
}

/**
 * The id must be built by conversationKey, since toggle compares against it: type 2 with id "abc"
 * gives "2:abc".
 */
function channelOption(channel: SearchChannelOption) {
  return {
    id: conversationKey(channel),
    name: channel.name || channel.channelId,
    channel: { channelID: channel.channelId, channelType: channel.channelType },
  };
}
