/*
 * Shows the candidates of the active tab as a long list of rows, followed by a hint or an error
 * where one applies. Everything comes from the picker's state, and the rows report clicks and
 * visibility straight back to it.
 */
import { LongList } from '@/framework/controls/LongList';
import { Notice } from '@/framework/controls/Notice';
import { useRowFocus } from '@/framework/controls/useRowFocus';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import type { ForwardItem } from '@/im/services/overlayHost';
import { isPersonTarget } from '../forwardItems';
import type { PickerState } from '../pickerState';
import { ItemRow } from './ItemRow';

/**
 * A row with unfolded bots is taller than either height, so the list is also told to measure once
 * there is a bot preview.
 */
const ROW_HEIGHT = 40;
const ROW_WITH_META_HEIGHT = 48;

/**
 * It stands outside the component so that the list gets the same function at each render.
 */
const idOf = ({ channelID }: ForwardItem) => channelID;

/**
 * Loading and failure are shown below whatever rows there already are. The hint that nobody was
 * found waits until neither applies, since an empty list proves nothing before that.
 */
export function CandidateList({ state }: { state: PickerState }) {
  const { t } = useI18n();
  const { items, loading, loadError, botPreview } = state;
  const withMeta = state.activeTab === 'recent';
  // The handlers go to the list and the tab index to each row, so both must come from the same
  // call.
  const { handlers, tabIndexOf } = useRowFocus(items.length);

  return (
    <>
      <LongList
        className="vz-forward__list"
        items={items}
        keyOf={idOf}
        rowHeight={withMeta ? ROW_WITH_META_HEIGHT : ROW_HEIGHT}
        measure={botPreview !== undefined}
        {...handlers}
      >
        {(item, index) => (
          <ItemRow
            item={item}
            selected={state.selectedIDs.includes(item.channelID)}
            withMeta={withMeta}
            tabIndex={tabIndexOf(index)}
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
