/*
 * Draws the search field and what it finds, both from the view model: typing goes to its handlers,
 * and the debounced answer comes back as results, drawn as one list of people and groups.
 */
import { SearchIcon } from 'lucide-react';
import { useMemo } from 'react';
import { EmptyState } from '@/framework/controls/EmptyState';
import { Search } from '@/framework/controls/Search';
import { useI18n } from '@/framework/text/I18nProvider';
import { HEADING_HEIGHT, ITEM_HEIGHT, RowHeading, RowList } from '../lists/rows';
import type { ContactsListVM } from './ContactsListVM';
import type { SearchResults } from './DirectoryIndex';
import { FoundRow, GroupRow } from './directoryRows';

/**
 * An emptied field goes to handleClearSearch, which brings the sections back at once instead of
 * after the delay.
 */
export function ContactsSearchBox({ vm }: { vm: ContactsListVM }) {
  const { t } = useI18n();
  return (
    <Search
      className="vz-contacts__search"
      placeholder={t('contacts.search.placeholder')}
      value={vm.keyword}
      onChange={(keyword) => (keyword ? vm.handleSearchChange(keyword) : vm.handleClearSearch())}
    />
  );
}

/** The people, then the groups, in one list: a single letter may find thousands. */
export function ContactsSearchResults({ vm, results }: { vm: ContactsListVM; results: SearchResults }) {
  const { t } = useI18n();
  const { contacts, groups } = results;
  const hits = useMemo(() => [...contacts, ...groups], [contacts, groups]);
  if (hits.length === 0) return <EmptyState icon={<SearchIcon />} title={t('contacts.search.noResults')} />;

  // Compared by identity: with no people, contacts[0] is undefined and matches no hit, so only the
  // first group gets a heading.
  const isFirst = (hit: object) => hit === contacts[0] || hit === groups[0];
  // The key starts a new list for each keyword, while a reloaded roster keeps it. A heading is
  // drawn inside its row, hence the added height; the prefixes keep a person and a group with
  // equal IDs apart.
  return (
    <RowList
      key={results.keyword}
      items={hits}
      keyOf={(hit) => ('uid' in hit ? `person ${hit.uid}` : `group ${hit.group_no}`)}
      rowHeight={(hit) => ITEM_HEIGHT + (isFirst(hit) ? HEADING_HEIGHT : 0)}
    >
      {(hit, tabIndex) => (
        <>
          {isFirst(hit) && (
            <RowHeading>{t('uid' in hit ? 'contacts.section.contacts' : 'contacts.section.groups')}</RowHeading>
          )}
          {'uid' in hit ? (
            <FoundRow vm={vm} tabIndex={tabIndex} entry={hit} />
          ) : (
            <GroupRow vm={vm} tabIndex={tabIndex} group={hit} />
          )}
        </>
      )}
    </RowList>
  );
}
