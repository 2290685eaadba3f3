import type { IncomingWebhook, WebhookUpsertReq } from '@/im/sources/incomingWebhookService';
import type { Channel } from '@/imClient/records';

export const IncomingWebhookStatus = { disabled: 0, enabled: 1, deleted: 2 } as const;

export const MENTION_UIDS_MAX = 50;
export const MENTION_UID_MAX_LENGTH = 40;

/** Whose webhooks are shown, and to whom. */
export interface WebhookScope {
  /** Of a thread, its group. */
  channel: Channel;
  /** The viewer is the group's owner or one of its managers. */
  isManager: boolean;
  threadShortId?: string;
}

export interface WebhookForm {
  name: string;
  avatar: string;
  mentionAll: boolean;
  mentionBots: boolean;
  /** In the order in which they were chosen. */
  mentionUids: string[];
}

function isFlagOn(value: unknown): boolean {
  return value === 1 || value === true || value === '1' || value === 'true';
}

export function isWebhookEnabled({ status }: IncomingWebhook): boolean {
  return status === IncomingWebhookStatus.enabled;
}

export function canManageIncomingWebhook(
  { creator_uid }: IncomingWebhook,
  { isManager, myUid }: { isManager: boolean; myUid: string },
): boolean {
  return isManager || (myUid !== '' && myUid === creator_uid);
}

function normalizeMentionUids(uids: readonly (string | null | undefined)[] | undefined): string[] {
  return [...new Set((uids ?? []).map((uid) => uid?.trim() ?? '').filter(Boolean))];
}

/** Why the service would refuse the list, if it would. */
export function validateMentionUids(uids: readonly string[]): 'tooMany' | 'tooLong' | undefined {
  const distinct = normalizeMentionUids(uids);
  if (distinct.length > MENTION_UIDS_MAX) return 'tooMany';
  return distinct.some((uid) => uid.length > MENTION_UID_MAX_LENGTH) ? 'tooLong' : undefined;
}

function sameMentionUids(some: readonly string[], others: readonly string[]): boolean {
  return some.length === others.length && some.every((uid) => others.includes(uid));
}

/** The form as it opens: empty for a new webhook. */
export function formOf(webhook?: IncomingWebhook): WebhookForm {
  return {
    name: webhook?.name ?? '',
    avatar: webhook?.avatar ?? '',
    mentionAll: isFlagOn(webhook?.allow_mention_all),
    mentionBots: isFlagOn(webhook?.allow_mention_bots),
    mentionUids: normalizeMentionUids(webhook?.mention_uids),
  };
}

/**
 * What differs from the form as it opened; nothing for an edit that changed nothing. An empty name is never sent: a
 * new webhook gets one from the service, and an old one keeps its own.
 */
export function buildWebhookUpsertReq(
  form: WebhookForm,
  { isManager, webhook }: { isManager: boolean; webhook?: IncomingWebhook },
): WebhookUpsertReq | undefined {
  const before = formOf(webhook);
  const [name, avatar, uids] = [form.name.trim(), form.avatar.trim(), normalizeMentionUids(form.mentionUids)];
  const body = {
    ...(name !== '' && name !== before.name && { name }),
    ...(isManager && avatar !== before.avatar && { avatar }),
    ...(form.mentionAll !== before.mentionAll && { allow_mention_all: form.mentionAll }),
    ...(form.mentionBots !== before.mentionBots && { allow_mention_bots: form.mentionBots }),
    ...(!sameMentionUids(uids, before.mentionUids) && { mention_uids: uids }),
  };
  return webhook && Object.keys(body).length === 0 ? undefined : body;
}
