/*
 * Draws the contacts directory as three folding sections: groups, the user's bots and all
 * contacts. The lists come from the index, while the view model holds which section is open, the
 * filter and the scroll positions, and takes every click. An empty list is shown either as truly
 * empty or as failed with a retry, depending on the loader's failures. The contacts section adds
 * filter chips and a list with letter headings.
 */
import { Bot, ChevronRight, MessagesSquare, UsersRound } from 'lucide-react';
import type { ReactNode } from 'react';
import { Chip } from '@/framework/controls/Chip';
import { EmptyState } from '@/framework/controls/EmptyState';
import { useI18n } from '@/framework/text/I18nProvider';
import { AwaitedList, HEADING_HEIGHT, ITEM_HEIGHT, RowHeading, RowList } from '../lists/rows';
import type { ContactsListVM, SectionKey } from './ContactsListVM';
import type { DirectoryIndex } from './DirectoryIndex';
import { GroupRow, PersonRow } from './directoryRows';
import { botEntry } from './roster';

interface DirectoryProps {
  vm: ContactsListVM;
  index: DirectoryIndex;
}

/** The three sections, of which at most one is open. */
export function ContactsDirectory({ vm, index }: DirectoryProps) {
  const { t } = useI18n();
  const { myGroups, myBots } = index.roster;
  const { failures, load } = vm.loader;

  // An undefined failure means that the list loaded and is empty. Any other value, even an empty
  // string, gives the failure with a retry that calls the loader's `load`.
  const none = (icon: ReactNode, title: string, failure: string | undefined) =>
    failure === undefined ? <EmptyState icon={icon} title={title} /> : <AwaitedList failure={failure} onRetry={load} />;

  return (
    <>
      <Section vm={vm} id="groups" icon={<MessagesSquare />} count={myGroups.length}>
        {myGroups.length === 0 ? (
          none(<MessagesSquare />, t('contacts.empty.groups'), failures.myGroups)
        ) : (
          <RowList items={myGroups} keyOf={({ group_no }) => group_no}>
            {(group, tabIndex) => <GroupRow vm={vm} tabIndex={tabIndex} group={group} />}
          </RowList>
        )}
      </Section>
      <Section vm={vm} id="myBots" icon={<Bot />} count={myBots.length}>
        {myBots.length === 0 ? (
          none(<Bot />, t('contacts.empty.ai'), failures.myBots)
        ) : (
          <RowList items={myBots} keyOf={({ uid }) => uid}>
            {(bot, tabIndex) => <PersonRow vm={vm} tabIndex={tabIndex} entry={botEntry(bot)} />}
          </RowList>
        )}
      </Section>
      <Section vm={vm} id="allContacts" icon={<UsersRound />} count={index.entries[vm.filterMode].length}>
        <FilterChips vm={vm} index={index} />
        {index.entries[vm.filterMode].length === 0 ? (
          none(<UsersRound />, t('contacts.empty.members'), vm.filterMode === 'bots' ? failures.spaceBots : undefined)
        ) : (
          <LetterList key={vm.filterMode} vm={vm} index={index} />
        )}
      </Section>
    </>
  );
}

const SECTION_LABELS = {
  groups: 'contacts.section.groups',
  myBots: 'contacts.section.addedAi',
  allContacts: 'contacts.section.allContacts',
} as const;

interface SectionProps {
  vm: ContactsListVM;
  id: SectionKey;
  icon: ReactNode;
  count: number;
  children: ReactNode;
}

/**
 * Whether a section is open is not kept here but compared with the one key in the view model, so
 * opening one closes another. A closed section doesn't render its children, so its list is
 * unmounted and starts anew when opened.
 */
function Section({ vm, id, icon, count, children }: SectionProps) {
  const { t } = useI18n();
  const open = vm.expandedSection === id;
  return (
    <>
      <h2 className="vz-contacts__section">
        <button type="button" aria-expanded={open} onClick={() => vm.toggleSection(id)}>
          <ChevronRight className="vz-contacts__arrow" />
          {icon}
          {t(SECTION_LABELS[id])} {count > 0 && <span className="vz-contacts__count">({count})</span>}
        </button>
      </h2>
      {open && children}
    </>
  );
}

/**
 * The counts come from the index for each mode, not just the chosen one. A count of 0 becomes an
 * empty string, so that chip shows its label alone.
 */
function FilterChips({ vm, index }: DirectoryProps) {
  const { t } = useI18n();
  const labels = { all: t('contacts.filter.all'), bots: 'AI', humans: t('contacts.filter.humans') };
  return (
    <fieldset className="vz-contacts__filters" aria-label={t('contacts.filter.label')}>
      {(['all', 'bots', 'humans'] as const).map((mode) => (
        <Chip key={mode} pressed={mode === vm.filterMode} onClick={() => vm.handleFilterChange(mode)}>
          {labels[mode]} {index.entries[mode].length || ''}
        </Chip>
      ))}
    </fieldset>
  );
}

/**
 * The parent keys this list by filter mode, so a switch mounts a new one that starts at the offset
 * stored for its mode. A letter heading is drawn inside the first row of its letter, which is why
 * that row's height must include `HEADING_HEIGHT`; otherwise the rows after it would be misplaced.
 */
function LetterList({ vm, index }: DirectoryProps) {
  const { filterMode, filterScrollTops } = vm;
  return (
    <RowList
      items={index.rowsOf(filterMode)}
      keyOf={({ item }) => item.uid}
      rowHeight={({ showLetter }) => ITEM_HEIGHT + (showLetter ? HEADING_HEIGHT : 0)}
      startOffset={filterScrollTops[filterMode]}
      onScroll={({ currentTarget }) => {
        // Offsets are kept per mode: a list of bots left at 480 gets 480 as its start offset when
        // the user returns to it, even if the list of all contacts was scrolled meanwhile.
        filterScrollTops[filterMode] = currentTarget.scrollTop;
      }}
    >
      {({ item, letter, showLetter }, tabIndex) => (
        <>
          {showLetter && <RowHeading>{letter}</RowHeading>}
          <PersonRow vm={vm} tabIndex={tabIndex} entry={item} />
        </>
      )}
    </RowList>
  );
}
