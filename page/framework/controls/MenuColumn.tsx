import type { ReactNode } from 'react';
import './MenuColumn.css';

interface MenuColumnProps {
  /** Stands before the title. */
  icon?: ReactNode;
  title: string;
  /** Names the page, where its title doesn't. */
  label?: string;
  /** Stands behind the title, unless it is 0. */
  count?: number;
  /** Stands at the far end of the header. */
  trailing?: ReactNode;
  children: ReactNode;
}

/** A menu's page in the left column: a header, and a list that takes the rest of the height. */
export function MenuColumn({ icon, title, label = title, count = 0, trailing, children }: MenuColumnProps) {
  return (
    <section className="vz-menu-column" aria-label={label}>
      <header className="vz-menu-column__head" data-desktop-chrome="header">
        {icon}
        <h1 className="vz-menu-column__title" title={title}>
          {title}
        </h1>
        {count > 0 && <span className="vz-menu-column__count">{count}</span>}
        {trailing && <div className="vz-menu-column__trailing">{trailing}</div>}
      </header>
      {children}
    </section>
  );
}
