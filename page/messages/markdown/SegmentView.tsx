/*
 * Draws one piece of a message's text as a string, a mention or an emoji picture. The click
 * handler reaches a mention through context, so the pieces themselves carry none.
 */
import { createContext, use } from 'react';
import { MENTION_UID_RENDER_ALL } from '@/im/message/mentions';
import { NameButton } from '../row/NameButton';
import type { MentionItem, Segment } from './segments';

/**
 * A mention with one of these uids stays a plain span even when a handler is given.
 */
const BROADCAST_UIDS = [MENTION_UID_RENDER_ALL, 'channel'];

/** A context, so that another handler doesn't make the text be parsed again. */
export const MentionClick = createContext<((uid: string) => void) | undefined>(undefined);

export function SegmentView({ segment }: { segment: Segment }) {
  switch (segment.type) {
    case 'text':
      return segment.content;
    case 'mention':
      return <Mention name={segment.name} uid={segment.uid} />;
    case 'emoji':
      return <img className="vz-emoji" src={segment.url} alt={segment.key} width={22} height={22} draggable={false} />;
  }
}

function Mention({ name, uid }: MentionItem) {
  const onClick = use(MentionClick);
  // An empty uid leaves nothing to hand to the handler, so the name is shown without a button.
  if (!uid) return <span className="vz-mention vz-mention--fallback">{name}</span>;
  if (!onClick || BROADCAST_UIDS.includes(uid)) return <span className="vz-mention">{name}</span>;
  return (
    <NameButton className="vz-mention" onClick={() => onClick(uid)}>
      {name}
    </NameButton>
  );
}
