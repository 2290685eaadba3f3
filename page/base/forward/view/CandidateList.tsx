import { type KeyboardEvent, useState } from 'react';
import { LongList } from '@/framework/controls/LongList';
import { Notice } from '@/framework/controls/Notice';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import type { ForwardItem } from '@/im/services/overlayHost';
import { isPersonTarget } from '../forwardItems';
import type { PickerState } from '../pickerState';
import { ItemRow } from './ItemRow';

const ROW_HEIGHT = 40;
const ROW_WITH_META_HEIGHT = 48;
const STEPS: Record<string, number> = { ArrowDown: 1, ArrowUp: -1 };

const idOf = ({ channelID }: ForwardItem) => channelID;

export function CandidateList({ state }: { state: PickerState }) {
  const { t } = useI18n();
  const { items, loading, loadError, botPreview } = state;
  const withMeta = state.activeTab === 'recent';
  // The list is one stop for the Tab key, or Confirm would lie behind thousands of rows.
  const [focusedIndex, setFocusedIndex] = useState(0);
  const tabStop = Math.min(focusedIndex, items.length - 1);

  function moveFocus(event: KeyboardEvent<HTMLElement>) {
    const step = STEPS[event.key];
    const row = step && event.currentTarget.querySelector<HTMLElement>(`[data-index="${tabStop + step}"] [tabindex]`);
    if (!row) return;
    event.preventDefault();
    row.focus();
  }

  return (
    <>
      <LongList
        className="vz-forward__list"
        items={items}
        keyOf={idOf}
        rowHeight={withMeta ? ROW_WITH_META_HEIGHT : ROW_HEIGHT}
        measure={botPreview !== undefined}
        onKeyDown={moveFocus}
        onFocus={({ target }) => setFocusedIndex(Number(target.closest('li')?.dataset.index ?? 0))}
      >
        {(item, index) => (
          <ItemRow
            item={item}
            selected={state.selectedIDs.includes(item.channelID)}
            withMeta={withMeta}
            isTabStop={index === tabStop}
            bots={isPersonTarget(item) ? botPreview?.get(item.channelID) : undefined}
            onToggle={state.onToggleSelect}
            onVisible={state.onItemVisible}
          />
        )}
      </LongList>
      {loading && (
        <p className="vz-forward__hint vz-forward__hint--late" role="status">
          {t('base.forwardModal.loading')}
        </p>
      )}
      {loadError && (
        <Notice
          tone="error"
          action={
            <VZButton size="sm" onClick={state.onRetry}>
              {t('base.forwardModal.retry')}
            </VZButton>
          }
        >
          {t('base.forwardModal.loadError')}
        </Notice>
      )}
      {items.length === 0 && !loading && !loadError && (
        <p className="vz-forward__hint" role="status">
          {t('base.forwardModal.noContacts')}
        </p>
      )}
    </>
  );
}
