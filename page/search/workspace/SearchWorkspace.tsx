import type { ReactNode, Ref } from 'react';
import { classNames } from '@/framework/controls/classNames';
import { Notice } from '@/framework/controls/Notice';
import { Search } from '@/framework/controls/Search';
import { Tabs } from '@/framework/controls/Tabs';
import { RetrySearch } from './SearchStates';
import './SearchWorkspace.css';

interface SearchInput {
  ref?: Ref<HTMLInputElement>;
  value: string;
  /** Also names the field and the tabs. */
  placeholder: string;
  autoFocus?: boolean;
  /** Names the cross that empties the field. */
  clearLabel?: string;
  /** Stands in the field, at its end. */
  hint?: ReactNode;
  /** Stands after the field. */
  trailing?: ReactNode;
  onChange(text: string): void;
}

interface SearchWorkspaceProps<Tab extends string> {
  search: SearchInput;
  tabs: readonly { key: Tab; label: ReactNode }[];
  activeTab: Tab;
  /** Also for the tab that is active already. */
  onTabChange(tab: Tab): void;
  /** At the end of the tab bar. */
  actions?: ReactNode;
  error?: string | false;
  onRetry?(): void;
  className?: string;
  /** Gets the remaining height, as a column. */
  children: ReactNode;
}

/** The frame of a search screen. It fills its container and doesn't scroll itself. */
export function SearchWorkspace<Tab extends string>(props: SearchWorkspaceProps<Tab>) {
  const { tabs, activeTab, onTabChange, actions, error, onRetry, className, children } = props;
  const { hint, trailing, ...input } = props.search;
  return (
    <search className={classNames('vz-search-workspace', className)}>
      <div className="vz-search-workspace__head">
        <Search {...input} autoComplete="off" spellCheck={false} suffix={hint} />
        {trailing}
      </div>
      <div className="vz-search-workspace__bar">
        <Tabs
          ariaLabel={input.placeholder}
          tabs={tabs.map(({ key, label }) => ({ value: key, label }))}
          value={activeTab}
          onSelect={onTabChange}
        />
        {actions && <div className="vz-search-workspace__actions">{actions}</div>}
      </div>
      {error && (
        <Notice
          tone="error"
          className="vz-search-workspace__notice"
          action={onRetry && <RetrySearch size="sm" onRetry={onRetry} />}
        >
          {error}
        </Notice>
      )}
      <div className="vz-search-workspace__content">{children}</div>
    </search>
  );
}
