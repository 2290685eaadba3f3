/*
 * Maps each operation on an incoming webhook to one REST request. The optional thread argument
 * decides the address: basePath picks the collection of the group or of the thread, itemPath adds
 * the webhook's id, and the other methods build on these two. Replies are handed on as they come,
 * except in list, which accepts several shapes. Nothing is cached here, so a caller has to list
 * again to see a change.
 */
import { APIClient } from '@/framework/rest/apiClient';
import { apiPath } from '@/framework/rest/apiPath';
import { listOf } from './sourceRecords';

/**
 * A record may carry a switch in any of these forms, while WebhookUpsertReq takes booleans alone.
 * A plain truth test isn't enough for strings, since "0" counts as true.
 */
type Flag = boolean | number | string;

/** Lets an outside service post into a group or a thread. Times are in seconds. */
export interface IncomingWebhook {
  webhook_id: string;
  name: string;
  avatar: string;
  status: number;
  creator_uid: string;
  created_at: number;
  call_count: number;
  last_used_at?: number;
  allow_mention_all?: Flag;
  allow_mention_bots?: Flag;
  mention_uids?: string[];
}

/** The secret addresses. The service tells them only when it has just made them. */
export interface WebhookPushUrls {
  url?: string;
  urls?: Record<string, string | undefined>;
  token?: string;
  adapter_examples?: unknown[];
}

export interface WebhookUpsertReq {
  name?: string;
  avatar?: string;
  status?: number;
  allow_mention_all?: boolean;
  allow_mention_bots?: boolean;
  mention_uids?: string[];
}

type ListReply = IncomingWebhook[] | Partial<Record<'list' | 'items' | 'webhooks', IncomingWebhook[]>> | undefined;

/** The webhooks of a group or, with a thread's short id, of that thread. */
export class IncomingWebhookService {
  static readonly shared = new IncomingWebhookService();

  readonly #api: APIClient;

  constructor(api = APIClient.shared) {
    this.#api = api;
  }

  basePath(group: string, thread?: string): string {
    // An empty thread id counts as no thread, so the request then goes to the group's own
    // webhooks.
    return thread
      ? apiPath`groups/${group}/threads/${thread}/incoming-webhooks`
      : apiPath`groups/${group}/incoming-webhooks`;
  }

  itemPath(group: string, webhook: string, thread?: string): string {
    // Only the id passes through the template. Were the base path interpolated as well, its
    // slashes would be encoded a second time.
    return this.basePath(group, thread) + apiPath`/${webhook}`;
  }

  async list(group: string, thread?: string): Promise<IncomingWebhook[]> {
    const reply = await this.#api.get<ListReply>(this.basePath(group, thread));
    // The first key that is neither null nor undefined wins, so an empty `list` hides a filled
    // `items`. A reply with none of the keys, or no reply, gives [].
    return Array.isArray(reply) ? reply : listOf(reply?.list ?? reply?.items ?? reply?.webhooks);
  }

  async create(group: string, body: WebhookUpsertReq, thread?: string): Promise<IncomingWebhook & WebhookPushUrls> {
    return this.#api.post(this.basePath(group, thread), body);
  }

  async update(group: string, webhook: string, body: WebhookUpsertReq, thread?: string): Promise<unknown> {
    return this.#api.put(this.itemPath(group, webhook, thread), body);
  }

  async delete(group: string, webhook: string, thread?: string): Promise<unknown> {
    return this.#api.delete(this.itemPath(group, webhook, thread));
  }

  async regenerate(group: string, webhook: string, thread?: string): Promise<WebhookPushUrls> {
    return this.#api.post(`${this.itemPath(group, webhook, thread)}/regenerate`);
  }

  /** Makes the service post a test message. */
  async test(group: string, webhook: string, thread?: string): Promise<unknown> {
    return this.#api.post(`${this.itemPath(group, webhook, thread)}/test`);
  }
}
