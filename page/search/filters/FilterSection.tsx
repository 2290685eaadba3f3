/*
 * A titled group of filter controls, with a button in its head that clears them for as long as the
 * owner passes `onClear`.
 */
import { type ReactNode, useId, useRef } from 'react';
import { useI18n } from '@/framework/text/I18nProvider';
import './filters.css';

interface FilterSectionProps {
  title: string;
  /** Given while there is something to clear. */
  onClear?: (() => void) | false;
  children: ReactNode;
}

export function FilterSection({ title, onClear, children }: FilterSectionProps) {
  const { t } = useI18n();
  const titleId = useId();
  // Its `tabIndex` of -1 lets `clear` focus it, while the Tab key passes it by.
  const section = useRef<HTMLFieldSetElement>(null);

  function clear() {
    // The button goes with what it clears, and the focus must not.
    section.current?.focus();
    // `onClear` may be `false`, which `?.()` would try to call.
    if (onClear) onClear();
  }

  return (
    <fieldset ref={section} className="vz-search-filter" aria-labelledby={titleId} tabIndex={-1}>
      <div className="vz-search-filter__head">
        <span id={titleId}>{title}</span>
        {onClear && (
          <button type="button" className="vz-link" onClick={clear}>
            {t('base.channelSearch.filter.clear')}
          </button>
        )}
      </div>
      {children}
    </fieldset>
  );
}
