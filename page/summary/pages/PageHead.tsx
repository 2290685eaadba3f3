import type { ReactNode } from 'react';
import './PageHead.css';

/** The title of a page in the right pane, after an icon or what leads back. */
export function PageHead({ title, children }: { title: string; children?: ReactNode }) {
  return (
    <header className="vz-summary-head" data-desktop-chrome="header">
      {children}
      <h2 title={title}>{title}</h2>
    </header>
  );
}
