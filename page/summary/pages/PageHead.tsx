import type { ReactNode } from 'react';
import './PageHead.css';

interface PageHeadProps {
  /** A plain text is its own tooltip. */
  title: ReactNode;
  /** In small print under the title. */
  lines?: ReactNode;
  /** At the end of the bar. */
  actions?: ReactNode;
  /** Before the title: an icon, or what leads back. */
  children?: ReactNode;
}

/** The bar at the top of a page in the right pane. */
export function PageHead({ title, lines, actions, children }: PageHeadProps) {
  return (
    <header className="vz-summary-head" data-desktop-chrome="header">
      {children}
      <div className="vz-summary-head__titles">
        <h2 title={typeof title === 'string' ? title : undefined}>{title}</h2>
        {lines}
      </div>
      {actions}
    </header>
  );
}
