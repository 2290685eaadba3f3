/*
 * Draws the global search: the field, the tabs, one panel for each tab, the filters and the
 * details of a bot. `GlobalSearchVM` holds the keyword, the chosen tab, the filters and the
 * classic search, and its methods serve as the handlers here. Remote switches and props give the
 * features, the features give the tabs, and the tabs decide which panels exist. All of these stay
 * mounted, but only the one marked `isActive` is shown. Given a channel, the search is confined to
 * that conversation.
 */
import { Funnel } from 'lucide-react';
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { useRemoteConfig } from '@/framework/config/useRemoteConfig';
import { Badge } from '@/framework/controls/Badge';
import { VZButton } from '@/framework/controls/VZButton';
import { isDesktopPowered } from '@/framework/desktop/desktopBridge';
import { useI18n } from '@/framework/text/I18nProvider';
import { useLatest } from '@/framework/viewModel/useLatest';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { getImChannelDisplayName } from '@/im/channels/channelName';
import { useChannelInfo } from '@/im/channels/useChannelInfo';
import { GlobalSearchAllPanel } from '../all/GlobalSearchAllPanel';
import { GlobalChatSearchPanel } from '../chats/GlobalChatSearchPanel';
import { TabAll, TabContacts, TabFile, TabGroup } from '../classic/classicTabs';
import { DocSearchPanel } from '../documents/DocSearchPanel';
import { DriveSearchPanel } from '../documents/DriveSearchPanel';
import { GlobalContentSearchPanel } from '../files/GlobalContentSearchPanel';
import type { GlobalSearchDataSource } from '../service/dataSources';
import { SearchEmpty } from '../workspace/SearchStates';
import { SearchWorkspace } from '../workspace/SearchWorkspace';
import { createGlobalSearchApiDataSource } from './dataSource';
import { GlobalSearchFilterPanel } from './filters/GlobalSearchFilterPanel';
import { noFilters, selectedGlobalSearchFilterValueCount } from './filters/globalFilterRules';
import { type GlobalSearchHost, GlobalSearchVM } from './GlobalSearchVM';
import { type GlobalTab, listsClassicHits, type SearchFeatures, tabLabelKey, tabsOf } from './tabRules';
import './GlobalSearch.css';

interface GlobalSearchProps extends GlobalSearchHost {
  dataSource?: GlobalSearchDataSource;
  /** In the place of the service's switch. */
  contentSearchEnabled?: boolean;
}

/** One field that searches the whole space, with a tab for each kind of hit. It fills its container. */
export function GlobalSearch(props: GlobalSearchProps) {
  const { t } = useI18n();
  // The view model is made once, so it gets a reference through which it reads the props of the
  // latest render.
  const host = useLatest(props);
  const vm = useViewModel(() => new GlobalSearchVM(host));
  // Made once and kept: a `dataSource` passed later is not taken up. Panels build their search
  // functions on its identity, so a new one for each render would look like a new search.
  const [dataSource] = useState(() => props.dataSource ?? createGlobalSearchApiDataSource());
  const input = useRef<HTMLInputElement>(null);
  const features = useFeatures(props);
  const { info } = useChannelInfo(props.channel);

  const inChannel = props.channel !== undefined;
  // With a channel the list is another one and so are some labels, which is why `inChannel` also
  // goes to `tabLabelKey`.
  const tabs = tabsOf(features, inChannel);
  // The service may switch a tab off while it is shown.
  const activeTab = tabs.includes(vm.selectedTabKey) ? vm.selectedTabKey : 'all';
  // Either the tab that has filters or `false`. The buttons and the side panel both hang on it, so
  // a tab without content search shows neither.
  const filteredTab = features.contentSearch && (activeTab === 'messages' || activeTab === 'files') && activeTab;
  const { keyword, classic } = vm;

  // The focus must not go with the tab that held it.
  // biome-ignore lint/correctness/useExhaustiveDependencies: every change of the tab hides a panel
  useLayoutEffect(() => {
    // `body` is what the browser falls back to when the focused element was removed; the other
    // selector finds one that is still there in a panel now hidden. A focus elsewhere, as on a
    // tab, is left alone. A layout effect does this before the screen is painted.
    if (document.activeElement?.matches('body, [hidden] *')) input.current?.focus();
  }, [activeTab]);

  // Called for every tab, not just the active one. The classic panels share one search in the view
  // model, while the others get the data source and search for themselves, for which they need
  // `isActive`.
  function panelOf(tab: GlobalTab): ReactNode {
    const isActive = tab === activeTab;
    const ofClassic = { search: classic, keyword, isActive };
    const own = { keyword, dataSource, isActive };
    const ofContent = { ...own, filters: vm.choice.filters, onLocateMessage: vm.locate };
    switch (tab) {
      case 'all':
        // Within a conversation the first tab lists its messages from the classic search, so a
        // press opens a message.
        if (inChannel) return <TabAll {...ofClassic} onClick={vm.openMessage} />;
        return <GlobalSearchAllPanel {...own} filters={vm.choice.filters} vm={vm} features={features} />;
      case 'contacts':
        return <TabContacts {...ofClassic} onClick={vm.openContact} />;
      case 'groups':
        return <TabGroup {...ofClassic} onClick={vm.openGroup} />;
      case 'messages':
        // Messages have no classic list to fall back on here, so the tab says that the search is
        // off. Files do have one, `TabFile`.
        if (!features.contentSearch)
          return <SearchEmpty queryStarted noResultsHint={t('base.globalSearch.searchDisabled')} />;
        return <GlobalChatSearchPanel {...ofContent} preferredConversationKey={vm.selectedConversationKey} />;
      case 'files':
        if (!features.contentSearch) return <TabFile {...ofClassic} onClick={vm.openFile} />;
        // The files come from the same filters as the messages, since both tabs get
        // `vm.choice.filters`.
        return <GlobalContentSearchPanel {...ofContent} tab="files" />;
      case 'docs':
        return <DocSearchPanel {...own} onOpenDoc={vm.openDoc} />;
      case 'drive':
        return <DriveSearchPanel {...own} onOpenDriveHit={vm.openDriveHit} />;
    }
  }

  return (
    <div className="vz-global-search">
      {inChannel && (
        <h2 className="vz-global-search__title">
          {info && t('base.globalSearch.chatHistoryWith', { values: { name: getImChannelDisplayName(info) } })}
        </h2>
      )}
      <SearchWorkspace
        search={{
          ref: input,
          autoFocus: true,
          value: vm.searchValue,
          placeholder: t('base.globalSearch.placeholder'),
          clearLabel: t('base.globalSearch.clear'),
          onChange: vm.type,
        }}
        tabs={tabs.map((key) => ({ key, label: t(tabLabelKey(key, inChannel)) }))}
        activeTab={activeTab}
        onTabChange={vm.selectTab}
        actions={filteredTab && <FilterButtons vm={vm} />}
        error={classic.failed && listsClassicHits(activeTab, features) && t('base.globalSearch.searchFailedRetry')}
        onRetry={classic.retry}
      >
        <div className="vz-global-search__content">
          {/* First for the Tab key, which would never get past a list that goes on loading. */}
          {filteredTab && vm.filterOpen && (
            <GlobalSearchFilterPanel
              mode="sidebar"
              tab={filteredTab}
              keyword={keyword}
              choice={vm.choice}
              dataSource={dataSource}
              onApply={vm.applyFilters}
            />
          )}
          {tabs.map((tab) => (
            <div
              key={tab}
              className="vz-global-search__panel"
              role="tabpanel"
              aria-label={t(tabLabelKey(tab, inChannel))}
              hidden={tab !== activeTab}
            >
              {panelOf(tab)}
            </div>
          ))}
        </div>
      </SearchWorkspace>
      {vm.botUid &&
        ZERuv.endpoints.botDetail({ uid: vm.botUid, onClose: () => vm.showBot(undefined), onChat: vm.chatWithBot })}
    </div>
  );
}

/** One conversation has only the classic search; documents and the drive open in tabs, which the shell lacks. */
function useFeatures({ channel, contentSearchEnabled }: GlobalSearchProps): SearchFeatures {
  // Read in any case, as a hook must not depend on a condition. A `contentSearchEnabled` of
  // `false` wins over a switch that is on, because `??` passes over undefined and null alone; a
  // channel rules content search out whatever both say.
  const messagesSearchOn = useRemoteConfig((config) => config.messagesSearchOn);
  return {
    contentSearch: !channel && (contentSearchEnabled ?? messagesSearchOn),
    docs: useRemoteConfig((config) => config.docsOn && config.docsSearchOn) && !isDesktopPowered(),
    drive: useRemoteConfig((config) => config.driveOn && config.driveSearchOn) && !isDesktopPowered(),
  };
}

/**
 * The reset button is there while at least one filter value is selected. The toggle stays, and so
 * can take the focus from it.
 */
function FilterButtons({ vm }: { vm: GlobalSearchVM }) {
  const { t } = useI18n();
  const toggle = useRef<HTMLButtonElement>(null);
  const count = selectedGlobalSearchFilterValueCount(vm.choice);

  function reset() {
    // The button goes with what it resets, and the focus must not.
    toggle.current?.focus();
    // Goes the same way as a choice in the filter panel, through `applyFilters`, so the count and
    // the lists follow from one state.
    vm.applyFilters(noFilters());
  }

  return (
    <>
      {count > 0 && (
        <VZButton size="sm" variant="ghost" onClick={reset}>
          {t('base.globalSearch.aggregated.resetFilters')}
        </VZButton>
      )}
      <VZButton
        ref={toggle}
        size="sm"
        variant="ghost"
        className="vz-global-search__filters"
        icon={<Funnel fill={vm.filterOpen ? 'currentColor' : 'none'} />}
        aria-expanded={vm.filterOpen}
        onClick={vm.toggleFilterPanel}
      >
        {t('base.globalSearch.aggregated.filterTitle')} <Badge count={count} />
      </VZButton>
    </>
  );
}
