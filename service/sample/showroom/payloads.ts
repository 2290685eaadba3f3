import { getDocument } from '../../domain/documents';
import { ChannelType } from '../../domain/rooms';
import { nameOf } from '../../domain/users';
import { ContentType } from '../../im/protocol';
import type { Service } from '../../service';
import type { Payload, StoredMessage } from '../../store/MessageLog';

export const text = (content: string, more?: Payload): Payload => ({ type: ContentType.text, content, ...more });

export function replyTo(service: Service, quoted: StoredMessage, content: string): Payload {
  const reply = {
    message_id: quoted.id,
    message_seq: quoted.seq,
    from_uid: quoted.fromUid,
    from_name: nameOf(service, quoted.fromUid),
    payload: quoted.payload,
  };
  return text(content, { reply });
}

/** Each "@Li" in the text stands for the next of these users. */
export function mentioningLis(content: string, uids: string[]): Payload {
  const entities = [...content.matchAll(/@Li/g)].map((match, index) => ({
    uid: uids[index],
    offset: match.index,
    length: match[0].length,
  }));
  return text(content, { mention: { uids, entities } });
}

export function forwarded(service: Service, start: number, lines: [from: string, payload: Payload][]): Payload {
  return {
    type: ContentType.forwardedHistory,
    channel_type: ChannelType.group,
    users: [...new Set(lines.map(([uid]) => uid))].map((uid) => ({ uid, name: nameOf(service, uid) })),
    msgs: lines.map(([from_uid, payload], index) => ({
      message_id: service.store.messages.takeId(),
      from_uid,
      timestamp: start + index * 90,
      payload,
    })),
  };
}

export function documentCard(service: Service, id: string): Payload {
  const { spaceId, kind, title, ownerUid, updatedAt } = getDocument(service, id);
  return {
    type: ContentType.documentCard,
    doc_id: id,
    space_id: spaceId,
    kind,
    title,
    owner_name: nameOf(service, ownerUid),
    updated_at: updatedAt,
    url: `/d/${id}`,
    permission: 'reader',
  };
}

/** In a notice, "{0}" stands for the first of the people named beside it. */
export function notice(service: Service, type: number, content: string, uids: string[]): Payload {
  return { type, content, extra: uids.map((uid) => ({ uid, name: nameOf(service, uid) })) };
}

export function checklistCard(title: string, facts: Record<string, string>): Payload {
  const body = [
    { type: 'TextBlock', text: title, weight: 'Bolder', size: 'Medium' },
    { type: 'FactSet', facts: Object.entries(facts).map(([title, value]) => ({ title, value })) },
  ];
  return {
    type: ContentType.interactiveCard,
    card: { type: 'AdaptiveCard', version: '1.5', body },
    plain: title,
    card_version: '1.5',
    profile: 'zuno/v1',
  };
}
