/*
 * Lists the selected targets with a button to remove each, and under a person the choice of their
 * bots. It has no selection of its own: it is worked out from the state at each render, and clicks
 * go back to the state.
 */
import { X } from 'lucide-react';
import { useId } from 'react';
import { CutText } from '@/framework/controls/CutText';
import { IconButton } from '@/framework/controls/IconButton';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { useI18n } from '@/framework/text/I18nProvider';
import { isPersonTarget } from '../forwardItems';
import type { PickerState } from '../pickerState';
import { BotChoices } from './BotChoices';

interface SelectedPanelProps {
  state: PickerState;
  /** The button that had the focus is gone. */
  onRemoved(): void;
}

/** Everybody who will get the message. */
export function SelectedPanel({ state, onRemoved }: SelectedPanelProps) {
  const { t } = useI18n();
  // Ties the section to its heading, and each remove button to the name beside it. The buttons all
  // have the same label, so a screen reader needs that name to tell them apart.
  const id = useId();
  const selectedIDs = new Set(state.selectedIDs);
  // Taken from all items, not from the listed candidates, so the selection does not depend on what
  // the list shows. The order is that of `allItems`, not of the clicks, and an id without an item
  // is neither shown nor counted.
  const items = state.allItems.filter(({ channelID }) => selectedIDs.has(channelID));
  const review = state.grant?.bots;

  return (
    <section className="vz-forward-selected" aria-labelledby={id}>
      <h3 id={id} className="vz-forward-selected__title" aria-live="polite">
        {items.length > 0
          ? t('base.forwardModal.selectedCount', { values: { count: items.length } })
          : t('base.forwardModal.noneSelected')}
      </h3>
      <ul className="vz-forward-selected__list">
        {items.map((item, index) => {
          // Stays empty for a group, and for a person as long as the review has no group under
          // their id.
          const owned = isPersonTarget(item) && review?.groups.find(({ uid }) => uid === item.channelID);
          return (
            <li key={item.channelID}>
              <div className="vz-forward-selected__row">
                <VZAvatar channel={item} size={24} />
                <span id={`${id}-${index}`} className="vz-forward-row__name">
                  <CutText>{item.displayName}</CutText>
                </span>
                <IconButton
                  size="sm"
                  tooltip={false}
                  icon={<X />}
                  label={t('base.forwardModal.remove')}
                  aria-describedby={`${id}-${index}`}
                  onClick={() => {
                    // The item is selected, so toggling removes it. The focus is moved afterwards,
                    // since this button goes away with its row.
                    state.onToggleSelect(item);
                    onRemoved();
                  }}
                />
              </div>
              {review && owned && (
                <BotChoices bots={owned.bots} person={item.displayName} onToggle={review.toggleBot} />
              )}
            </li>
          );
        })}
      </ul>
    </section>
  );
}
