import type { ReactNode } from 'react';
import { Search } from '@/framework/controls/Search';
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
export function SearchBar({ filter, ...field }: SearchBarProps) {
  return (
    <div className="vz-market-search">
      <Search {...field} suffix={filter} />
    </div>
  );
}
