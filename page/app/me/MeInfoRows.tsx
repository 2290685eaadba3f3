/*
 * Draws the titled sections and the rows of the Me panel with the list's own classes, whose style
 * sheets are therefore imported here.
 */
import { ChevronRight } from 'lucide-react';
import { type ReactNode, useId } from 'react';
import '@/framework/controls/ListItem.css';
import '@/framework/controls/Sections.css';

export function MeInfoSection({ title, children }: { title: string; children: ReactNode }) {
  // Links the section to its heading, which gives the region its accessible name.
  const titleId = useId();
  return (
    <section className="vz-section" aria-labelledby={titleId}>
      <h3 id={titleId} className="vz-section-title">
        {title}
      </h3>
      {children}
    </section>
  );
}

interface MeInfoNavRowProps {
  title: string;
  value?: ReactNode;
  right?: ReactNode;
  /**
   * Counts only together with onClick, since a plain row has no chevron.
   */
  showChevron?: boolean;
  /** Makes the row a button. */
  onClick?: () => void;
}

export function MeInfoNavRow({ title, value, right, showChevron = true, onClick }: MeInfoNavRowProps) {
  // The space between the two spans keeps title and value apart in the button's name, as in
  // 'Gender Male'.
  const content = (
    <>
      <span className="vz-list-item__title">{title}</span> <span className="vz-me-row__value">{value}</span>
      {right}
    </>
  );
  // A plain row may hold controls of its own, such as the name's pen and editor, which must not be
  // nested in a button.
  if (!onClick) return <div className="vz-list-item vz-me-row">{content}</div>;
  return (
    <button type="button" className="vz-list-item vz-list-item-ripple vz-me-row" onClick={() => onClick()}>
      {content}
      {showChevron && <ChevronRight size={16} />}
    </button>
  );
}
