import { X } from 'lucide-react';
import { type ReactNode, useRef } from 'react';
import { IconButton } from '@/framework/controls/IconButton';
import { Search } from '@/framework/controls/Search';
import { useI18n } from '@/framework/text/I18nProvider';
import './SearchBar.css';

interface SearchBarProps {
  value: string;
  onChange(text: string): void;
  /** Names the field, too. */
  placeholder: string;
  /** Names the button that empties the field. */
  clearLabel?: string;
  autoFocus?: boolean;
  /** Stands in the field's end: a `TagFilter`. */
  filter?: ReactNode;
}

/** The search field of a market. Its owner waits for a pause before it asks. */
export function SearchBar({ value, onChange, placeholder, clearLabel, autoFocus, filter }: SearchBarProps) {
  const { t } = useI18n();
  const bar = useRef<HTMLDivElement>(null);

  function clear() {
    onChange('');
    bar.current?.querySelector('input')?.focus();
  }

  const label = clearLabel ?? t('skillMarket.filter.clear');
  const suffix = (
    <>
      {value && <IconButton size="sm" icon={<X />} label={label} keepFocus onClick={clear} />}
      {filter}
    </>
  );
  return (
    <div ref={bar} className="vz-market-search">
      <Search value={value} placeholder={placeholder} autoFocus={autoFocus} onChange={onChange} suffix={suffix} />
    </div>
  );
}
