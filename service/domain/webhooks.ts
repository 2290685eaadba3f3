/*
 * Manages webhooks, which are tied to one group or thread by its room key. Creating one runs the
 * same checks as changing one, and a token is made in a separate step that keeps just its hash. A
 * request that posts first proves its token through `authenticateWebhook`, which also finds the
 * room; whether the webhook is enabled is a separate question for `requireEnabled`. Deletion is a
 * status, so names can still be looked up afterwards.
 */
import type { Service } from '../service';
import { table } from '../store/table';
import { canManage, findMember, type Group } from './groups';
import { forbidden, invalid, notFound, Refusal } from './Refusal';
import { type Room, roomOfKey } from './rooms';
import { isSameSecret, randomId, sha256 } from './secrets';
import { nowInSeconds } from './time';
import { WEBHOOK_UID_PREFIX } from './users';

export const WebhookStatus = { disabled: 0, enabled: 1, deleted: 2 } as const;

const MAX_MENTIONS = 50;
const ID_LENGTH = 12;

/**
 * Direct chats are excluded because the rights to a webhook come from the room's group.
 */
export type WebhookRoom = Exclude<Room, { kind: 'direct' }>;

/** Lets whoever knows its token post into one group or thread. */
export interface Webhook {
  id: string;
  roomKey: string;
  name: string;
  avatar: string;
  status: number;
  creatorUid: string;
  createdAt: number;
  callCount: number;
  lastUsedAt: number;
  mentionAll: boolean;
  mentionBots: boolean;
  mentionUids: string[];
  /** The token itself is handed out once and kept nowhere. */
  tokenHash: string;
}

export type WebhookChange = Partial<
  Pick<Webhook, 'name' | 'avatar' | 'status' | 'mentionAll' | 'mentionBots' | 'mentionUids'>
>;

/** A deleted one stays, since its messages still need their picture. */
const webhooks = table<Webhook>('webhooks');

export function webhooksOf(service: Service, room: Room): Webhook[] {
  return [...webhooks(service).values()].filter(
    ({ roomKey, status }) => roomKey === room.key && status !== WebhookStatus.deleted,
  );
}

/** For its creator, and for those who run the group. */
export function getOwnWebhook(service: Service, room: WebhookRoom, id: string, uid: string): Webhook {
  // The search covers this room's webhooks only, so an id from another room is as unknown as a
  // deleted one.
  const webhook = webhooksOf(service, room).find((each) => each.id === id);
  if (!webhook) throw notFound('webhook');
  if (webhook.creatorUid !== uid && !canManage(room.group, uid)) throw forbidden();
  return webhook;
}

/** It has no token until `renewToken` makes one. */
export function createWebhook(service: Service, room: WebhookRoom, uid: string, fields: WebhookChange): Webhook {
  const id = randomId().slice(0, ID_LENGTH);
  const webhook: Webhook = {
    id,
    roomKey: room.key,
    name: `Webhook-${id.slice(0, 4)}`,
    avatar: '',
    status: WebhookStatus.enabled,
    creatorUid: uid,
    createdAt: nowInSeconds(),
    callCount: 0,
    lastUsedAt: 0,
    mentionAll: false,
    mentionBots: false,
    mentionUids: [],
    tokenHash: '',
  };
  // Runs before the webhook is stored, so refused fields leave nothing behind in the table.
  changeWebhook(room.group, webhook, uid, fields);
  webhooks(service).set(id, webhook);
  return webhook;
}

/** All of the change, or nothing. */
export function changeWebhook(group: Group, webhook: Webhook, uid: string, change: WebhookChange): void {
  // The empty default serves the checks below; `change` itself is untouched, so a call without
  // `mentionUids` keeps the stored list.
  const { avatar, mentionUids = [] } = change;
  // Even an empty avatar needs a manager, so a creator who does not run the group can neither set
  // the picture nor remove it.
  if (avatar !== undefined && !canManage(group, uid)) throw forbidden();
  // An empty string skips the pattern, which is how a picture is removed.
  if (avatar && !/^https?:\/\/\S+$/i.test(avatar)) throw invalid('avatar');
  // 50 mentions pass and 51 are refused. One uid from outside the group refuses the whole change;
  // for a thread's webhook too, the group's membership decides.
  if (mentionUids.length > MAX_MENTIONS || !mentionUids.every((each) => findMember(group, each))) {
    throw invalid('mention_uids');
  }
  // Comes after the checks, since nothing is rolled back. Undefined values are dropped so that
  // they do not erase stored ones, while false, 0 and an empty string are kept as real changes.
  Object.assign(webhook, Object.fromEntries(Object.entries(change).filter(([, value]) => value !== undefined)));
}

/** The earlier one stops working. */
export function renewToken(webhook: Webhook): string {
  // The return value is the one chance to see the token: afterwards there is only the hash, which
  // replaces the earlier token's.
  const token = randomId();
  webhook.tokenHash = sha256(token);
  return token;
}

/** An unknown webhook and a wrong token are refused alike. */
export function authenticateWebhook(service: Service, id: string, token: string) {
  const webhook = webhooks(service).get(id);
  // A disabled webhook passes here. It is refused later with a 403 of its own, which only somebody
  // holding the right token gets to see.
  const isKnown = webhook && webhook.status !== WebhookStatus.deleted && isSameSecret(sha256(token), webhook.tokenHash);
  const room = isKnown && roomOfKey(service, webhook.roomKey);
  // A room that can no longer be found gives the same answer as a wrong token.
  if (!room || room.kind === 'direct') throw notFound('webhook');
  return { webhook, room };
}

export function requireEnabled(webhook: Webhook, { group }: WebhookRoom): void {
  // A disbanded group stops its webhooks without their status being changed.
  if (webhook.status === WebhookStatus.enabled && !group.disbanded) return;
  throw new Refusal(403, 'err.server.webhook.disabled', 'Webhook 已禁用', 'This webhook is disabled.');
}

/** Of the webhook that sends under this uid; nothing for a user's. */
export function webhookNameOf(service: Service, uid: string): string | undefined {
  if (!uid.startsWith(WEBHOOK_UID_PREFIX)) return undefined;
  // Reads the table directly, so a deleted webhook still gives its name. With the prefix but an
  // unknown id the answer is "Webhook", never undefined.
  return webhooks(service).get(uid.slice(WEBHOOK_UID_PREFIX.length))?.name ?? 'Webhook';
}

/**
 * Leaves out the token's hash and the room key, and turns the two mention switches into 0 or 1.
 */
export function webhookRecord(webhook: Webhook) {
  return {
    webhook_id: webhook.id,
    name: webhook.name,
    avatar: webhook.avatar,
    status: webhook.status,
    creator_uid: webhook.creatorUid,
    created_at: webhook.createdAt,
    call_count: webhook.callCount,
    last_used_at: webhook.lastUsedAt,
    allow_mention_all: Number(webhook.mentionAll),
    allow_mention_bots: Number(webhook.mentionBots),
    mention_uids: webhook.mentionUids,
  };
}
