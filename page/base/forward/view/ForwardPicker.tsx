/*
 * Lays out the whole picker: search and tabs above the candidates, the selection beside them, then
 * the grant area and the buttons. It decides nothing itself, as each input goes to a callback of
 * the state and comes back as new state.
 */
import { useRef } from 'react';
import { Search } from '@/framework/controls/Search';
import { Tabs } from '@/framework/controls/Tabs';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { FORWARD_TABS } from '../filter';
import type { PickerState } from '../pickerState';
import { CandidateList } from './CandidateList';
import { GrantArea } from './GrantArea';
import { SelectedPanel } from './SelectedPanel';
import './ForwardPicker.css';

/**
 * Needs an entry for each value in FORWARD_TABS, because the tabs are built from that list and
 * look up their labels here.
 */
const TAB_TEXTS = {
  followed: 'base.forwardModal.tabFollowed',
  recent: 'base.forwardModal.tabRecent',
  group: 'base.forwardModal.tabAllGroups',
  direct: 'base.forwardModal.tabAllDirects',
} as const;

export function ForwardPicker({ state }: { state: PickerState }) {
  const { t } = useI18n();
  // Removing a selected item takes its button off the page, so the focus is moved to the search
  // field rather than lost.
  const search = useRef<HTMLInputElement>(null);
  // It only words the button: 3 selected ids give the text with the count, none gives the plain
  // one. Whether the button works is up to `canConfirm`.
  const count = state.selectedIDs.length;

  return (
    <div className="vz-forward">
      <div className="vz-forward__columns">
        <div className="vz-forward__candidates">
          <Search
            ref={search}
            autoFocus
            placeholder={t('base.forwardModal.searchPlaceholder')}
            value={state.inputValue}
            onChange={state.onInputChange}
          />
          <Tabs
            ariaLabel={t('base.forwardModal.title')}
            tabs={FORWARD_TABS.map((value) => ({ value, label: t(TAB_TEXTS[value]) }))}
            value={state.activeTab}
            onSelect={state.onTabChange}
          />
          {/* Another tab or keyword is another list, which starts at its top. */}
          <CandidateList key={`${state.activeTab} ${state.keyword}`} state={state} />
        </div>
        <SelectedPanel state={state} onRemoved={() => search.current?.focus()} />
      </div>
      {state.grant && <GrantArea grant={state.grant} />}
      <div className="vz-forward__footer">
        <VZButton onClick={state.onCancel}>{t('base.common.cancel')}</VZButton>
        <VZButton variant="primary" disabled={!state.canConfirm} onClick={state.onConfirm}>
          {count > 0 ? t('base.forwardModal.confirmWithCount', { values: { count } }) : t('base.forwardModal.confirm')}
        </VZButton>
      </div>
    </div>
  );
}
