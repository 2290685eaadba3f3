import { Composite, CompositeItem } from '@floating-ui/react';
import type { KeyboardEvent, ReactNode } from 'react';
import { classNames } from './classNames';
import './Tabs.css';

interface TabsProps<Value extends string> {
  ariaLabel: string;
  tabs: readonly { value: Value; label: ReactNode; badge?: ReactNode; testid?: string }[];
  value: Value;
  /** Also called for a click on the tab that is selected already. */
  onSelect(value: Value): void;
  className?: string;
}

/** The heads of views that share one place. The arrow keys, Home and End move between them and select. */
export function Tabs<Value extends string>({ ariaLabel, tabs, value, onSelect, className }: TabsProps<Value>) {
  const selected = tabs.findIndex((tab) => tab.value === value);
  return (
    <Composite
      role="tablist"
      aria-label={ariaLabel}
      className={classNames('vz-tabs', className)}
      orientation="horizontal"
      activeIndex={Math.max(0, selected)}
      onKeyDown={goToEitherEnd}
      onNavigate={(index) => {
        const tab = tabs[index];
        if (tab && index !== selected) onSelect(tab.value);
      }}
    >
      {tabs.map((tab, index) => (
        <CompositeItem
          key={tab.value}
          render={<button type="button" role="tab" aria-selected={index === selected} />}
          className="vz-tabs__tab"
          data-testid={tab.testid}
          // Taking the focus would select the tab, and the click would then count as a second one.
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => onSelect(tab.value)}
        >
          {tab.label}
          {tab.badge}
        </CompositeItem>
      ))}
    </Composite>
  );
}

/** Taking the focus selects a tab. */
function goToEitherEnd(event: KeyboardEvent): void {
  if (event.key !== 'Home' && event.key !== 'End') return;
  event.preventDefault();
  const tabs = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="tab"]')];
  tabs.at(event.key === 'Home' ? 0 : -1)?.focus();
}
