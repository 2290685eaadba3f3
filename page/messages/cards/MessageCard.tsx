import type { LucideIcon } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { classNames } from '@/framework/controls/classNames';
import { linkedText } from '@/framework/markdown/linkedText';
import './MessageCard.css';

interface MessageCardProps extends ComponentProps<'article'> {
  /** For a card with a body of several lines; a narrow one holds little more than a name. */
  wide?: boolean;
  /** What the card stands for is open beside the chat. */
  active?: boolean;
}

/** The box of everything that a message holds besides words and pictures: a file, a place, a document, a person. */
export function MessageCard({ wide, active, className, ...attributes }: MessageCardProps) {
  return (
    <article
      className={classNames('vz-card', wide && 'vz-card--wide', active && 'vz-card--active', className)}
      {...attributes}
    />
  );
}

interface CardHeadProps {
  icon?: ReactNode;
  title: ReactNode;
  note?: ReactNode;
  /** Tags and buttons at the end of the line. */
  children?: ReactNode;
}

export function CardHead({ icon, title, note, children }: CardHeadProps) {
  return (
    <div className="vz-card__head">
      {icon}
      <div className="vz-card__heading">
        <div className="vz-card__title">{title}</div>
        {note ? <div className="vz-card__note">{note}</div> : null}
      </div>
      {children ? <div className="vz-card__actions">{children}</div> : null}
    </div>
  );
}

/** The card's one deed. It stands as the title and takes the clicks of the whole card, except those of its buttons. */
export function CardOpener({ className, ...attributes }: ComponentProps<'button'>) {
  return <button type="button" className={classNames('vz-card__opener', className)} {...attributes} />;
}

export function CardFoot({ children }: { children: ReactNode }) {
  return <div className="vz-card__foot">{children}</div>;
}

export type CardIconTone = 'danger' | 'info' | 'success' | 'caution' | 'warning';

export function CardIcon({ icon: Icon, tone }: { icon: LucideIcon; tone?: CardIconTone }) {
  return (
    <span className={classNames('vz-card__icon', tone && `vz-card__icon--${tone}`)} aria-hidden>
      <Icon size={16} />
    </span>
  );
}

export function Caption({ children }: { children: string }) {
  return children ? <p className="vz-card-caption">{linkedText(children)}</p> : null;
}
