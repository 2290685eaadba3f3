import { ContentType, textOf } from '../im/protocol';
import type { Service } from '../service';
import type { Payload } from '../store/MessageLog';
import { post } from './posting';
import { peopleIn } from './rooms';
import { nameOf, users, WEBHOOK_UID_PREFIX } from './users';
import { requireEnabled, type Webhook, type WebhookRoom } from './webhooks';

/** Clients know these two words in every language. */
const EVERYONE = '@所有人';
const ALL_BOTS = '@所有AI';

/** Posts a text or a card in the webhook's name, with its mentions. */
export function postAsWebhook(service: Service, room: WebhookRoom, webhook: Webhook, said: Payload) {
  requireEnabled(webhook, room);
  const message = post(service, room, {
    fromUid: WEBHOOK_UID_PREFIX + webhook.id,
    payload: {
      ...withMentions(service, room, webhook, said),
      from: { kind: 'webhook', name: webhook.name, avatar: webhook.avatar },
    },
  });
  service.events.emit('sent', message);
  return message;
}

/** A text names them at its end. Who has left the group meanwhile is passed over. */
function withMentions(service: Service, room: WebhookRoom, webhook: Webhook, said: Payload): Payload {
  const { mentionAll, mentionBots, mentionUids } = webhook;
  const present = peopleIn(room);
  const named = mentionUids.filter((uid) => present.includes(uid));
  if (named.length === 0 && !mentionAll && !mentionBots) return said;

  const bots = mentionBots ? present.filter((uid) => users(service).get(uid)?.robot) : [];
  const mention = { uids: [...new Set([...named, ...bots])], humans: Number(mentionAll), ais: Number(mentionBots) };
  if (said.type !== ContentType.text) return { ...said, mention };

  // A text of several lines may end in a block of code, whose fence takes nothing behind it.
  let content = textOf(said.content).includes('\n') ? `${said.content}\n\n` : `${said.content} `;
  const entities = named.map((uid) => {
    const label = `@${nameOf(service, uid)}`;
    const offset = content.length;
    content += `${label} `;
    return { uid, offset, length: label.length };
  });
  content += [mentionAll && EVERYONE, mentionBots && ALL_BOTS].filter(Boolean).join(' ');
  return { ...said, content: content.trimEnd(), mention: { ...mention, entities } };
}
