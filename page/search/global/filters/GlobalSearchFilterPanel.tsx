/*
 * Shows the filter fields either as a sidebar, which applies each edit directly, or as a pop-over,
 * which collects edits in a draft until the user applies them. The pop-over also limits its own
 * height to the room below it.
 */
import { memo, useLayoutEffect, useRef, useState } from 'react';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { FilterFields, type FilterFieldsProps } from './FilterFields';
import { type FilterChoice, noFilters } from './globalFilterRules';
import './GlobalSearchFilterPanel.css';

const POPOVER_BOTTOM_MARGIN = 16;
/**
 * Wins over the measured room, so near the bottom edge the panel may reach beyond it.
 */
const POPOVER_LEAST_HEIGHT = 160;

interface PanelProps extends Omit<FilterFieldsProps, 'mode' | 'onChange'> {
  /** In a sidebar every change applies at once; a pop-over keeps them until its button is pressed. */
  mode?: FilterFieldsProps['mode'];
  onApply(choice: FilterChoice): void;
  /**
   * Called by the pop-over only, right after onApply.
   */
  onClose?(): void;
}

/**
 * Rendering is skipped while all props are identical, so a changed choice must come as a new
 * object.
 */
export const GlobalSearchFilterPanel = memo(function GlobalSearchFilterPanel({
  mode = 'popover',
  ...props
}: PanelProps) {
  const { t } = useI18n();
  if (mode === 'popover') return <FilterPopover {...props} />;
  return (
    <aside
      className="vz-global-search-filter-panel vz-global-search-filter-panel--sidebar"
      aria-label={t('base.globalSearch.aggregated.filterTitle')}
    >
      <FilterFields {...props} mode={mode} onChange={props.onApply} />
    </aside>
  );
});

function FilterPopover({ choice: applied, onApply, onClose, ...fields }: PanelProps) {
  const { t } = useI18n();
  const panel = useRef<HTMLElement>(null);
  // A draft counts only for as long as the filters that it began from are the applied ones.
  const [draft, setDraft] = useState({ of: applied, choice: applied });
  // If the applied filters are replaced from outside, the draft no longer matches and the panel
  // shows the new ones at once, without an effect to reset it.
  const choice = draft.of === applied ? draft.choice : applied;
  const edit = (edited: FilterChoice) => setDraft({ of: applied, choice: edited });

  // A layout effect sets the height before the browser paints, so the panel doesn't appear too
  // tall first. Afterwards only a resize of the window measures again.
  useLayoutEffect(() => {
    const limitHeight = () => panel.current?.style.setProperty('max-height', `${roomBelow(panel.current)}px`);
    limitHeight();
    window.addEventListener('resize', limitHeight);
    return () => window.removeEventListener('resize', limitHeight);
  }, []);

  function apply() {
    onApply(choice);
    onClose?.();
  }

  return (
    <section
      ref={panel}
      className="vz-global-search-filter-panel vz-global-search-filter-panel--popover"
      aria-label={t('base.globalSearch.aggregated.filterTitle')}
    >
      <FilterFields {...fields} mode="popover" choice={choice} onChange={edit} />
      <div className="vz-global-search-filter-panel__buttons">
        <VZButton size="sm" onClick={() => edit(noFilters())}>
          {t('base.channelSearch.filter.clear')}
        </VZButton>
        <VZButton size="sm" variant="primary" onClick={apply}>
          {t('base.globalSearch.filter.apply')}
        </VZButton>
      </div>
    </section>
  );
}

/** From the element's top down to the nearest edge that would cut it. */
function roomBelow(element: HTMLElement): number {
  let limit = window.innerHeight;
  for (let ancestor = element.parentElement; ancestor; ancestor = ancestor.parentElement) {
    if (getComputedStyle(ancestor).overflow !== 'visible')
      limit = Math.min(limit, ancestor.getBoundingClientRect().bottom);
  }
  // With a window of 800, a clipping ancestor that ends at 700 and a top of 300, this gives 700 -
  // 300 - 16 = 384. A top of 600 would give 84, which is raised to 160.
  const room = limit - element.getBoundingClientRect().top - POPOVER_BOTTOM_MARGIN;
  return Math.max(POPOVER_LEAST_HEIGHT, Math.round(room));
}
