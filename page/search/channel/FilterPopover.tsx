/*
 * Lets the user edit the sender, order and send time of a channel search before any of it takes
 * effect. Every control changes one local copy of the filters through a shared merge function, and
 * the OK button hands that copy to onApply, while Cancel just calls onClose. The sender field
 * keeps its own query and open state, since these are no part of the filters. It reports a whole
 * new list of uids to the copy.
 */
import { useState } from 'react';
import { Select } from '@/framework/controls/Select';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { DateRange } from '../filters/DateRange';
import { FilterSearchSelect, senderOption } from '../filters/FilterSearchSelect';
import { FilterSection } from '../filters/FilterSection';
import { hasDates, NO_DATES, toggled } from '../filters/filterRules';
import { useOptionSearch } from '../filters/useOptionSearch';
import type { SenderSource } from '../service/dataSources';
import { localDatePresetRange } from '../service/searchDates';
import type { ChannelSearchFilters } from '../service/searchRecords';
import { PAGE_SIZE_SENDERS } from '../service/senders';

interface FilterPopoverProps {
  filters: ChannelSearchFilters;
  senders: SenderSource;
  onApply(filters: ChannelSearchFilters): void;
  onClose(): void;
}

/** Edits a copy of the filters, which counts only when it is confirmed. */
export function FilterPopover({ filters, senders, onApply, onClose }: FilterPopoverProps) {
  const { t } = useI18n();
  // The prop is read on mount alone, so filters that change outside while the popover is open
  // don't reach the copy.
  const [copy, setCopy] = useState(filters);
  // Merges into the copy of the current render. Two calls in one event would both start from the
  // same copy and the later would undo the earlier, so fields that belong together, such as the
  // two ends of a date preset, must come in one call.
  const change = (changes: Partial<ChannelSearchFilters>) => setCopy({ ...copy, ...changes });
  const sortTitle = t('base.channelSearch.filter.sort');
  return (
    <>
      <SenderSelect senders={senders} uids={copy.senderUids} onChange={(senderUids) => change({ senderUids })} />
      <FilterSection title={sortTitle} onClear={copy.sort !== 'time_desc' && (() => change({ sort: 'time_desc' }))}>
        <Select
          aria-label={sortTitle}
          options={[
            { value: 'time_desc', label: t('base.channelSearch.filter.timeDesc') },
            { value: 'time_asc', label: t('base.channelSearch.filter.timeAsc') },
          ]}
          value={copy.sort}
          onChange={(sort) => change({ sort })}
        />
      </FilterSection>
      <FilterSection
        title={t('base.channelSearch.filter.sendTime')}
        onClear={hasDates(copy) && (() => change(NO_DATES))}
      >
        <DateRange dates={copy} onPreset={(preset) => change(localDatePresetRange(preset))} onChange={change} />
      </FilterSection>
      <div className="vz-channel-search-filter-popover__actions">
        <VZButton size="sm" onClick={onClose}>
          {t('base.common.cancel')}
        </VZButton>
        <VZButton size="sm" variant="primary" onClick={() => onApply(copy)}>
          {t('base.common.ok')}
        </VZButton>
      </div>
    </>
  );
}

interface SenderSelectProps {
  senders: SenderSource;
  uids: string[];
  onChange(uids: string[]): void;
}

function SenderSelect({ senders, uids, onChange }: SenderSelectProps) {
  const { t } = useI18n();
  const [query, setQuery] = useState('');
  const [listOpen, setListOpen] = useState(false);
  // A closed list passes no search function to the hook, and the known senders stand in whenever
  // the hook has no result. The source's functions are handed over bare here and below, so they
  // must work without their object as "this".
  const options = useOptionSearch(listOpen ? senders.searchSenders : undefined, query) ?? senders.getSenders();
  return (
    <FilterSearchSelect
      title={t('base.channelSearch.filter.sender')}
      placeholder={t('base.channelSearch.filter.senderPlaceholder')}
      query={query}
      options={listOpen ? options.map(senderOption) : []}
      maxOptions={PAGE_SIZE_SENDERS}
      selected={uids.map(senders.getSender).map(senderOption)}
      onQueryChange={setQuery}
      onOpenChange={setListOpen}
      onToggle={(uid) => onChange(toggled(uids, uid))}
      onClear={() => {
        // The typed query lives apart from the chosen uids, so both have to be emptied.
        onChange([]);
        setQuery('');
      }}
    />
  );
}
