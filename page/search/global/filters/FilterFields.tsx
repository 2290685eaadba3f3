/*
 * Draws the filter sections for a tab and reports each edit as a complete new choice, without
 * keeping any state of the filters itself. Whether an edit applies at once or waits in a draft is
 * up to the panel that passes onChange. Most sections merge their changes into the filters; file
 * types go through their own rule, because the chosen keys and the extensions must change
 * together. The same option lists feed both check boxes and chips.
 */
import type { ReactNode } from 'react';
import { Checkbox } from '@/framework/controls/Checkbox';
import { Chip } from '@/framework/controls/Chip';
import { NumberField } from '@/framework/controls/NumberField';
import { useOutcome } from '@/framework/requests/useOutcome';
import { useI18n } from '@/framework/text/I18nProvider';
import { MessageContentTypeConst as Type } from '@/im/model/contentTypes';
import { BuiltInContentType } from '@/imClient/contents';
import { DateRange } from '../../filters/DateRange';
import { FilterSection } from '../../filters/FilterSection';
import { NO_DATES, toggled } from '../../filters/filterRules';
import type { GlobalSearchDataSource } from '../../service/dataSources';
import { BROWSE_ONLY_TYPES } from '../../service/requestBodies';
import { cnDatePresetRange } from '../../service/searchDates';
import type { GlobalSearchFilters, GlobalSearchTab } from '../../service/searchRecords';
import { ChannelSelect, MemberSelect, SenderSelect } from './FilterSelects';
import {
  bytesOf,
  CHAT_TYPES,
  type FilterChoice,
  holdsChatType,
  kilobytesOf,
  withChatTypeToggled,
  withFileTypeToggled,
} from './globalFilterRules';

/**
 * Each pair holds the last part of a translation key and the content type it filters by. The `as
 * const` keeps the names literal, so the composed keys can be checked by type.
 */
const MESSAGE_TYPE_OPTIONS = [
  ['text', BuiltInContentType.text],
  ['richText', Type.richText],
  ['file', Type.file],
  ['mergeForward', Type.mergeForward],
  ['image', Type.image],
  ['video', Type.smallVideo],
] as const;

export interface FilterFieldsProps {
  tab: GlobalSearchTab;
  /**
   * Used only to tell whether some message types must be disabled.
   */
  keyword: string;
  choice: FilterChoice;
  dataSource: GlobalSearchDataSource;
  /** A sidebar has room for check boxes; a pop-over has chips. */
  mode: 'sidebar' | 'popover';
  onChange(choice: FilterChoice): void;
}

/** The sections of the filter panel, from top to bottom. */
export function FilterFields(props: FilterFieldsProps) {
  const { tab, keyword, choice, dataSource, mode, onChange } = props;
  const { filters } = choice;
  const { t } = useI18n();
  // Replaces the named filters and keeps the others, starting from the choice of this render. One
  // user action should therefore make one call with all its changes, as a second call would start
  // from the same old choice and undo the first.
  const change = (changes: Partial<GlobalSearchFilters>) =>
    onChange({ ...choice, filters: { ...filters, ...changes } });

  // A kind of chat shows as active as soon as one of its types is held. With groups but no threads
  // held, the group option is active; a click adds threads, and the next click removes both.
  const chatTypes = (['channelTypeDm', 'channelTypeGroup'] as const).map((name) => ({
    label: t(`base.globalSearch.filter.${name}`),
    active: holdsChatType(filters, CHAT_TYPES[name]),
    toggle: () => change({ channelTypes: withChatTypeToggled(filters.channelTypes, CHAT_TYPES[name]) }),
  }));
  // With a keyword, types that can only be browsed are disabled; spaces alone don't count as a
  // keyword. A type chosen earlier remains in the filters and still shows as active.
  const messageTypes = MESSAGE_TYPE_OPTIONS.map(([name, type]) => ({
    label: t(`base.globalSearch.filter.contentType.${name}`),
    active: filters.contentTypes.includes(type),
    disabled: keyword.trim() !== '' && BROWSE_ONLY_TYPES.includes(type),
    toggle: () => change({ contentTypes: toggled(filters.contentTypes, type) }),
  }));
  // The field shows kilobytes while the filter holds bytes: 500 typed is stored as 512000 and
  // shown as 500 again. An empty field or 0 gives undefined, which lifts the bound.
  const sizeField = (bound: 'fileSizeMin' | 'fileSizeMax') => (
    <NumberField
      min={0}
      placeholder={t(`base.globalSearch.filter.${bound}`)}
      aria-label={t(`base.globalSearch.filter.${bound}`)}
      value={kilobytesOf(filters[bound])}
      onChange={(kilobytes) => change({ [bound]: bytesOf(kilobytes) })}
    />
  );

  // People, chats and send time are offered on either kind of tab; only the middle part depends on
  // it. Pressing the date preset that is already active clears the dates.
  return (
    <>
      <SenderSelect
        dataSource={dataSource}
        chosen={filters.senderUids}
        onChange={(senderUids) => change({ senderUids })}
      />
      <ChannelSelect dataSource={dataSource} chosen={filters.channels} onChange={(channels) => change({ channels })} />
      <MemberSelect
        dataSource={dataSource}
        chosen={filters.memberUids}
        onChange={(memberUids) => change({ memberUids })}
      />
      <Choices title={t('base.globalSearch.filter.channelTypes')} mode={mode} options={chatTypes} />
      {tab === 'messages' ? (
        <Choices title={t('base.globalSearch.filter.contentTypes')} mode={mode} options={messageTypes} />
      ) : (
        <>
          <FileTypes {...props} />
          <FilterSection title={t('base.globalSearch.filter.fileSize')}>
            <div className="vz-global-search-filter-panel__sizes">
              {sizeField('fileSizeMin')}-{sizeField('fileSizeMax')}
            </div>
          </FilterSection>
        </>
      )}
      <FilterSection title={t('base.channelSearch.filter.sendTime')}>
        <DateRange
          dates={filters}
          onPreset={(preset) => change(preset === filters.datePreset ? NO_DATES : cnDatePresetRange(preset))}
          onChange={change}
        />
      </FilterSection>
    </>
  );
}

function FileTypes({ choice, dataSource, mode, onChange }: FilterFieldsProps) {
  const { t } = useI18n();
  // Until the types arrive, or if they fail to, the list is empty and a status or an alert takes
  // its place under the title.
  const { value: categories = [], failure, loading } = useOutcome(dataSource.getFileTypeCategories);
  const options = categories.map(({ key, label }) => ({
    label,
    active: choice.fileTypeCategoryKeys.includes(key),
    // Needs all categories, not just the clicked one, to recompute the extensions. With one type
    // of pdf and md and another of md both chosen, removing the first leaves md.
    toggle: () => onChange(withFileTypeToggled(choice, key, categories)),
  }));
  return (
    <Choices title={t('base.globalSearch.filter.fileTypes')} mode={mode} options={options}>
      {loading && <p role="status">{t('base.channelSearch.loading')}</p>}
      {failure !== undefined && <p role="alert">{t('base.globalSearch.searchFailedRetry')}</p>}
    </Choices>
  );
}

interface ChoicesProps extends Pick<FilterFieldsProps, 'mode'> {
  title: string;
  /**
   * The label also serves as the React key, so labels within one section must differ.
   */
  options: { label: string; active: boolean; disabled?: boolean; toggle(): void }[];
  /**
   * Shown after the options, inside the same container.
   */
  children?: ReactNode;
}

function Choices({ title, mode, options, children }: ChoicesProps) {
  return (
    <FilterSection title={title}>
      <div className={mode === 'sidebar' ? 'vz-global-search-filter-panel__checks' : 'vz-search-filter__chips'}>
        {options.map(({ label, active, disabled, toggle }) =>
          mode === 'sidebar' ? (
            <Checkbox key={label} checked={active} disabled={disabled} onCheck={toggle}>
              {label}
            </Checkbox>
          ) : (
            <Chip key={label} pressed={active} disabled={disabled} onClick={toggle}>
              {label}
            </Chip>
          ),
        )}
        {children}
      </div>
    </FilterSection>
  );
}
