import type { ComponentProps, ReactNode } from 'react';
import { classNames } from '@/framework/controls/classNames';
import './EntryRow.css';

interface EntryRowProps extends Omit<ComponentProps<'button'>, 'name'> {
  picture: ReactNode;
  name: ReactNode;
  /** Stands behind the name, and is never cut. */
  marks?: ReactNode;
  /** Stands above the name. */
  lead?: ReactNode;
}

/** A hit that is opened as a whole: a person, a conversation, a document. Its children are `EntryLine`s. */
export function EntryRow({ picture, name, marks, lead, className, children, ...attributes }: EntryRowProps) {
  return (
    <button type="button" className={classNames('vz-press-row vz-search-entry', className)} {...attributes}>
      {picture}
      <span className="vz-search-entry__texts">
        {lead && <EntryLine quiet>{lead}</EntryLine>}
        <span className="vz-search-entry__head">
          <span className="vz-search-entry__name">{name}</span> {marks}
        </span>
        {children}
      </span>
    </button>
  );
}

/** `quiet` is for the facts about a hit, as opposed to what it says. */
export function EntryLine({ quiet, children }: { quiet?: boolean; children: ReactNode }) {
  if (!children) return null;
  return (
    <span className={classNames('vz-search-entry__line', quiet && 'vz-search-entry__line--quiet')}>{children}</span>
  );
}

export function SourceSpace({ name }: { name: string }) {
  return name && <span className="vz-search-entry__space" title={`@${name}`}>{`@${name}`}</span>;
}

export function factsLine(...facts: (string | false | undefined)[]): string {
  return facts.filter(Boolean).join(' · ');
}
