/*
 * Draws the search field, the tabs, the filter button and the results for one conversation. All of
 * them read the state of a single view model and send what the user does back to its methods,
 * which change that state and start the search anew. Only the focus is handled here: a bus event
 * and a change of tab can bring it back to the field.
 */
import { Funnel, X } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { subscribeBus } from '@/framework/app/bus';
import { Badge } from '@/framework/controls/Badge';
import { IconButton } from '@/framework/controls/IconButton';
import { NavFlyout } from '@/framework/controls/NavFlyout';
import { Tooltip } from '@/framework/controls/Tooltip';
import { VZButton } from '@/framework/controls/VZButton';
import { FIELD } from '@/framework/focus/writing';
import type { ChannelSearchPanelParam } from '@/framework/registry/slots';
import { useI18n } from '@/framework/text/I18nProvider';
import { useLatest } from '@/framework/viewModel/useLatest';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { activeChannelSearchFilterCount } from '../filters/filterRules';
import { FileResultItem } from '../results/FileResultItem';
import { MediaResultGrid } from '../results/MediaResultGrid';
import { MixedResultItem } from '../results/MixedResultItem';
import { CHANNEL_SEARCH_KEYWORD_MAX_RUNES } from '../service/requestBodies';
import { searchItemKey } from '../service/searchRecords';
import { PagedResults } from '../workspace/PagedResults';
import { ResultList } from '../workspace/ResultList';
import { SearchWorkspace } from '../workspace/SearchWorkspace';
import { ChannelSearchVM } from './ChannelSearchVM';
import { FilterPopover } from './FilterPopover';
import './ChannelSearchPanel.css';

/**
 * The order in which the tabs are drawn. Each key is also the end of a text key, as in
 * `base.channelSearch.tabs.media`, so a new tab needs a text of that name.
 */
const TABS = ['all', 'message', 'media', 'file'] as const;

/** Searches the history of the conversation beside it. */
export function ChannelSearchPanel(props: ChannelSearchPanelParam) {
  const { t } = useI18n();
  // The view model gets a function instead of the props, so it can look up the host's callbacks at
  // the moment it calls them.
  const host = useLatest(props);
  const vm = useViewModel(() => new ChannelSearchVM(host));
  const { keyword, activeTab } = vm.state;
  const input = useRef<HTMLInputElement>(null);

  // The header's button leads to the field also when the panel is open already.
  useEffect(() => subscribeBus('vz:open-channel-search', () => input.current?.focus()), []);

  // Focus moves only if the focused element matches `FIELD`; on anything else it stays where it
  // is.
  function selectTab(tab: (typeof TABS)[number]): void {
    vm.selectTab(tab);
    // A clicked tab leaves the cursor where it is, and that may be in a message.
    if (document.activeElement?.matches(FIELD)) input.current?.focus();
  }

  // Fills the number into the hint. The hint's element is drawn even while it is empty, because
  // screen readers announce a live region reliably only if it was there before its text.
  const limit = { values: { count: CHANNEL_SEARCH_KEYWORD_MAX_RUNES } };
  return (
    <SearchWorkspace
      search={{
        ref: input,
        value: keyword,
        placeholder: t('base.channelSearch.placeholder'),
        autoFocus: true,
        hint: (
          <span className="vz-channel-search__limit" aria-live="polite">
            {vm.isAtKeywordLimit && t('base.channelSearch.keywordLimitHint', limit)}
          </span>
        ),
        trailing: <IconButton icon={<X />} label={t('base.channelSearch.close')} onClick={props.onClose} />,
        onChange: vm.setKeyword,
      }}
      tabs={TABS.map((key) => ({ key, label: t(`base.channelSearch.tabs.${key}`) }))}
      activeTab={activeTab}
      onTabChange={selectTab}
      actions={<FilterButton vm={vm} />}
    >
      {activeTab === 'media' && <p className="vz-channel-search__tip">{t('base.channelSearch.mediaKeywordTip')}</p>}
      <Results vm={vm} />
    </SearchWorkspace>
  );
}

/**
 * Whether the flyout is open is kept in the view model, so the button, the flyout and the popover
 * all report to `setFilterOpen`. Applying filters needs no extra call to close, as `applyFilters`
 * resets `filterOpen` on both of its ways.
 */
function FilterButton({ vm }: { vm: ChannelSearchVM }) {
  const { t } = useI18n();
  const trigger = useRef<HTMLButtonElement>(null);
  const { filters, filterOpen } = vm.state;
  const title = t('base.channelSearch.filter.title');
  // An `aria-label` replaces the button's content for screen readers, the badge included, so the
  // count is repeated in it: 'Filter' with 2 active becomes 'Filter 2', and with 0 it stays
  // 'Filter'.
  const count = activeChannelSearchFilterCount(filters);
  return (
    <>
      <Tooltip content={title}>
        <VZButton
          ref={trigger}
          className="vz-channel-search__filter"
          variant="ghost"
          size="sm"
          icon={<Funnel />}
          aria-label={count > 0 ? `${title} ${count}` : title}
          aria-haspopup="dialog"
          aria-expanded={filterOpen}
          onClick={() => vm.setFilterOpen(!filterOpen)}
        >
          <span className="vz-channel-search__filter-title">{title}</span>
          <Badge count={count} />
        </VZButton>
      </Tooltip>
      <NavFlyout
        open={filterOpen}
        triggerRef={trigger}
        onOpenChange={vm.setFilterOpen}
        className="vz-channel-search-filter-popover"
        placement="bottom-end"
        role="dialog"
        ariaLabel={title}
      >
        <FilterPopover
          filters={filters}
          senders={vm.dataSource}
          onApply={vm.applyFilters}
          onClose={() => vm.setFilterOpen(false)}
        />
      </NavFlyout>
    </>
  );
}

/**
 * Chooses how the rows look by the tab: a grid for media, file rows for files, and mixed rows for
 * both 'all' and 'message'.
 */
function Results({ vm }: { vm: ChannelSearchVM }) {
  const { t } = useI18n();
  const { keyword, activeTab } = vm.state;
  const label = t(`base.channelSearch.tabs.${activeTab}`);
  // What file rows and mixed rows have in common. The preview callback differs, so it is added to
  // each below.
  const row = { keyword, getSender: vm.dataSource.getSender, onLocate: vm.locate };
  // The key makes each tab a new component, so nothing that the list keeps for itself carries over
  // to another tab. The pager belongs to the view model and outlives the change.
  return (
    <PagedResults key={activeTab} pager={vm.pager}>
      {({ rows, ...list }) =>
        activeTab === 'media' ? (
          <MediaResultGrid {...list} label={label} items={rows} onPreviewMedia={vm.previewMedia} onLocate={vm.locate} />
        ) : (
          <ResultList {...list} label={label} rows={rows} keyOf={searchItemKey}>
            {(item) =>
              activeTab === 'file' ? (
                <FileResultItem {...row} item={item} onPreviewFile={vm.previewFile} />
              ) : (
                <MixedResultItem {...row} item={item} onPreviewMedia={vm.previewMedia} />
              )
            }
          </ResultList>
        )
      }
    </PagedResults>
  );
}
