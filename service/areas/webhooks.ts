/*
 * Serves the routes by which members manage the webhooks of a group or thread, and the open route
 * to which outside services push. A managing call first finds its room through roomIn, which
 * checks that the thread belongs to the group, and then the webhook in that room. A push has no
 * signed-in caller: the id and token in its path stand for one, and the adapter named behind them
 * turns the body into a message. Tokens leave only through newAddresses, which renews them each
 * time.
 */
import { requireRole } from '../domain/groups';
import { forbidden, notFound } from '../domain/Refusal';
import { groupRoom, threadRoom } from '../domain/rooms';
import { mayWrite } from '../domain/sending';
import { getThread } from '../domain/threads';
import { nowInSeconds } from '../domain/time';
import { postAsWebhook } from '../domain/webhookPosting';
import {
  authenticateWebhook,
  changeWebhook,
  createWebhook,
  getOwnWebhook,
  renewToken,
  requireEnabled,
  type Webhook,
  type WebhookChange,
  type WebhookRoom,
  WebhookStatus,
  webhookRecord,
  webhooksOf,
} from '../domain/webhooks';
import { type Api, type Call, languageOf, type OpenCall } from '../http/api';
import type { Fields } from '../http/Fields';
import { groupIn } from '../http/requestParts';
import { ContentType } from '../im/protocol';
import { ADAPTERS, pushUrlFields } from './webhookAdapters';

const MAX_NAME_LENGTH = 64;
const MAX_AVATAR_LENGTH = 255;
const MAX_PUSH_BYTES = 256 * 1024;

const TEST_TEXTS = { 'zh-CN': '这是一条测试消息。', 'en-US': 'This is a test message.' };

export function webhookRoutes(api: Api): void {
  for (const list of ['groups/:no/incoming-webhooks', 'groups/:no/threads/:shortId/incoming-webhooks']) {
    api.get(list, (call) => ({ list: webhooksOf(call.service, roomIn(call)).map(webhookRecord) }));

    api.post(list, (call) => {
      // The arguments are evaluated first, so a caller who may not write here is refused before
      // anything is created.
      const webhook = createWebhook(call.service, roomToWriteIn(call), call.uid, changeIn(call.body));
      return { ...webhookRecord(webhook), ...newAddresses(call, webhook) };
    });

    api.put(`${list}/:id`, (call) => changeWebhook(groupIn(call), webhookIn(call), call.uid, changeIn(call.body)));
    api.delete(`${list}/:id`, (call) => {
      // The record stays and is only marked; a push to its address then answers 404.
      webhookIn(call).status = WebhookStatus.deleted;
    });
    api.post(`${list}/:id/regenerate`, (call) => newAddresses(call, webhookIn(call)));
    // Posts past the push route, so this handler touches neither callCount nor lastUsedAt. The
    // caller needs the right to write, as for creating a webhook.
    api.post(`${list}/:id/test`, (call) => {
      const said = { type: ContentType.text, content: TEST_TEXTS[languageOf(call.http)] };
      postAsWebhook(call.service, roomToWriteIn(call), webhookIn(call), said);
    });
  }

  for (const root of ['incoming-webhooks', 'webhooks']) {
    api.open.post(`${root}/:id/:token/:adapter?`, push, { maxBodyBytes: MAX_PUSH_BYTES });
  }
}

function push(call: OpenCall) {
  const { webhook, room } = authenticateWebhook(call.service, call.param('id'), call.param('token'));
  requireEnabled(webhook, room);
  // The route's adapter segment is optional, and a bare address means native.
  const read = ADAPTERS.get(call.param('adapter') || 'native');
  if (!read) throw notFound('path');
  const { id } = postAsWebhook(call.service, room, webhook, read(call));
  // Reached only when the body was readable and the message was posted, as a refusal throws
  // before; failed pushes aren't counted.
  webhook.callCount++;
  webhook.lastUsedAt = nowInSeconds();
  return { status: 200, message_id: id };
}

/** The group in the path, or its thread, if the caller may read it. */
function roomIn(call: Call): WebhookRoom {
  const group = groupIn(call);
  if (!call.param('shortId')) return groupRoom(group);
  const thread = getThread(call.service, call.param('shortId'));
  // The thread is looked up by its own id alone. Without this check, a path with a readable group
  // could open a thread of another group.
  if (thread.groupNo !== group.no) throw notFound('thread');
  return threadRoom(call.service, thread);
}

/** A webhook would give a muted member a voice. */
function roomToWriteIn(call: Call): WebhookRoom {
  const room = roomIn(call);
  // Reading the room isn't enough for this: the caller must also be a member.
  requireRole(room.group, call.uid, 'member');
  if (!mayWrite(call.service, room, call.uid)) throw forbidden();
  return room;
}

function webhookIn(call: Call): Webhook {
  return getOwnWebhook(call.service, roomIn(call), call.param('id'), call.uid);
}

/**
 * Each call replaces the token and so ends the former address. Call it once per answer, and only
 * where the client is given the result.
 */
function newAddresses({ http }: Call, webhook: Webhook) {
  return pushUrlFields(webhook.id, renewToken(webhook), languageOf(http));
}

function changeIn(body: Fields): WebhookChange {
  // Undefined stands for a field that wasn't sent, so that it can be told from one that was
  // switched off with 0.
  const isOn = (name: string) => (body.has(name) ? body.optionalFlag(name) === 1 : undefined);
  // A blank name becomes undefined, as if it weren't sent, whereas a blank avatar stays an empty
  // text. Repeated mention_uids are reduced to one each.
  return {
    name: body.optionalText('name', MAX_NAME_LENGTH)?.trim() || undefined,
    avatar: body.optionalText('avatar', MAX_AVATAR_LENGTH)?.trim(),
    status: body.optionalFlag('status'),
    mentionAll: isOn('allow_mention_all'),
    mentionBots: isOn('allow_mention_bots'),
    mentionUids: body.has('mention_uids') ? [...new Set(body.texts('mention_uids'))] : undefined,
  };
}
