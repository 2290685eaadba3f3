import type { ReactNode } from 'react';
import { useFocusRescue } from '@/framework/controls/useFocusRescue';
import './MailPageFrame.css';

interface MailPageFrameProps {
  /** Before the title, such as the way back. */
  leading: ReactNode;
  title: string;
  description: string;
  /** At the end of the title's line. */
  actions: ReactNode;
  children: ReactNode;
}

/** A page of the mail menu that takes the whole right pane. */
export function MailPageFrame({ leading, title, description, actions, children }: MailPageFrameProps) {
  // A row may go with the button that was pressed in it.
  const page = useFocusRescue();
  return (
    <section ref={page} tabIndex={-1} className="vz-mail-page" aria-label={title}>
      <header className="vz-mail-page__head" data-desktop-chrome="header">
        {leading}
        <h2>{title}</h2>
        {actions}
      </header>
      <div className="vz-mail-page__body">
        <p className="vz-mail-page__description">{description}</p>
        {children}
      </div>
    </section>
  );
}

/** A part of such a page. */
export function MailPageSection({ title, note, children }: { title: string; note?: string; children: ReactNode }) {
  return (
    <section className="vz-mail-page__section" aria-label={title}>
      <div className="vz-mail-page__heading">
        <h3>{title}</h3>
        {note && <span>{note}</span>}
      </div>
      {children}
    </section>
  );
}
