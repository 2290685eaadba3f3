/*
 * Sends reaction toggles and pulls reaction changes over the REST client, and turns the raw
 * answers into checked records. The two treat a bad answer differently: a toggle fails, while a
 * pull drops what it can't read.
 */
import { APIClient } from '@/framework/rest/apiClient';
import {
  type MessageReactionToggleResult,
  normalizeSyncedReaction,
  normalizeToggleResult,
  type SyncedMessageReaction,
} from './reactionRecords';

export interface ReactionSyncRequest {
  channelId: string;
  channelType: number;
  seq: number;
}

interface ReactionToggleRequest {
  messageId: string;
  channelId: string;
  channelType: number;
  emoji: string;
}

export class MessageReactionService {
  static readonly shared = new MessageReactionService();

  readonly #api: Pick<APIClient, 'post'>;

  constructor(api: Pick<APIClient, 'post'> = APIClient.shared) {
    this.#api = api;
  }

  async toggle(request: ReactionToggleRequest): Promise<MessageReactionToggleResult> {
    const { messageId, channelId, channelType, emoji } = request;
    const body = { message_id: messageId, channel_id: channelId, channel_type: channelType, emoji };
    // Rejects when the answer lacks its target, emoji or sequence, even though the request itself
    // went through.
    return normalizeToggleResult(await this.#api.post('reactions', body));
  }

  /** The channel's reaction changes after `seq`. */
  async sync({ channelId, channelType, seq }: ReactionSyncRequest): Promise<SyncedMessageReaction[]> {
    const answer = await this.#api.post('reaction/sync', { channel_id: channelId, channel_type: channelType, seq });
    // An answer that isn't a list counts as no changes, and an unreadable item adds nothing to the
    // result.
    return Array.isArray(answer) ? answer.flatMap((item) => normalizeSyncedReaction(item) ?? []) : [];
  }
}
