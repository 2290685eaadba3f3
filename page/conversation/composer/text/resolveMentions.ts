/*
 * Turns a composed text with mention markers into the text and mention record that go out, and
 * reads from a document tree whom it mentions. The text is rebuilt piece by piece, and each entity
 * takes its offset from the length reached so far, so the pieces have to be handled in order.
 * Flags, ids and entities are gathered on the way and joined at the end.
 */
import type { JSONContent } from '@tiptap/core';
import { subscriberDisplayName } from '@/framework/people/displayName';
import {
  isBroadcastSentinelUid,
  MENTION_LABEL_AIS,
  MENTION_LABEL_HUMANS,
  MENTION_UID_AIS,
  MENTION_UID_HUMANS,
} from '@/im/message/mentions';
import { type Mention, type MentionEntity, textOf } from '@/imClient/contents';
import type { Subscriber } from '@/imClient/records';
import type { OutgoingText } from '../../contracts';
import { splitTrustedText } from './mentionMarker';

/** Whom a document mentions, by the names that it shows. */
export function mentionedIn({ type, attrs, content = [] }: JSONContent): Subscriber[] {
  return type === 'mention' ? [{ uid: textOf(attrs?.id), name: textOf(attrs?.label) }] : content.flatMap(mentionedIn);
}

/** Turns trusted marker text into what is sent. Whoever is not a member any more stays as plain text. */
export function resolveMentions(trustedText: string, members: readonly Subscriber[]): OutgoingText {
  const flags: Pick<Mention, 'all' | 'humans' | 'ais'> = {};
  const uids: string[] = [];
  const entities: MentionEntity[] = [];
  let text = '';
  const addEntity = (uid: string, name: string) => {
    // Runs before the name is added, so the offset points at the @, which the length counts too:
    // "hi " and then "Ann Lee" give offset 3 and length 8.
    entities.push({ uid, offset: text.length, length: name.length + 1 });
    text += `@${name}`;
  };

  for (const piece of splitTrustedText(trustedText)) {
    if (typeof piece === 'string') {
      text += piece;
    } else if (piece.uid === MENTION_UID_AIS) {
      flags.ais = true;
      addEntity(piece.uid, MENTION_LABEL_AIS);
    } else if (isBroadcastSentinelUid(piece.uid)) {
      flags[piece.uid === MENTION_UID_HUMANS ? 'humans' : 'all'] = true;
      text += `@${MENTION_LABEL_HUMANS}`;
    } else {
      const member = members.find(({ uid }) => uid === piece.uid);
      if (member) {
        uids.push(member.uid);
        addEntity(member.uid, subscriberDisplayName(member) || piece.label);
      } else text += `@${piece.label}`;
    }
  }

  // A broadcast to humans or to all leaves a flag but no entity, so the flags are asked too.
  if (entities.length === 0 && !flags.all && !flags.humans) return { text };
  // A bot that was also mentioned by name is in `uids` already and isn't added again.
  const bots = flags.ais ? members.filter(({ uid, orgData }) => orgData?.robot === 1 && !uids.includes(uid)) : [];
  uids.push(...bots.map(({ uid }) => uid));
  return {
    text,
    mention: { all: false, ...flags, ...(uids.length > 0 && { uids }), ...(entities.length > 0 && { entities }) },
  };
}
