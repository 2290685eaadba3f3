import { apiPath } from '@/framework/rest/apiPath';
import { buildUrl, type HttpRequest } from '@/framework/rest/http';
import { isForbidden } from '@/framework/rest/normalizeApiError';
import type { ChannelRef } from '@/imClient/channelIds';
import type { WireMessage, WireMessageExtra } from '@/imClient/frames';
import { type ImConversation, lastSeqOf, type Message, type MessageExtra } from '@/imClient/records';
import { Convert } from '../convert/convert';
import { SyncMessageOptions } from '../model/messagePaging';
import { toldToOwnWindows } from '../services/unreadConversationSync';
import { channelFields, listOf } from './sourceRecords';
import { pageSourceScope, type SourceScope } from './sourceScope';

const FALLBACK_PAGE_SIZE = 15;

type Operations = Pick<ConversationProvider, keyof ConversationProvider>;

declare module '@/framework/registry/slots' {
  interface ConversationProvider extends Operations {}
}

/** The REST operations on the messages and the conversation of one channel. It keeps no state and never retries. */
export class ConversationProvider {
  readonly #scope: Pick<SourceScope, 'api' | 'im'>;

  constructor(scope: Pick<SourceScope, 'api' | 'im'> = pageSourceScope) {
    this.#scope = scope;
  }

  syncMessages(channel: ChannelRef, options = new SyncMessageOptions()): Promise<Message[]> {
    return this.syncGetMessages(channel, options);
  }

  /** One page in the service's order, deleted messages included. */
  async syncGetMessages(channel: ChannelRef, options: Partial<SyncMessageOptions>): Promise<Message[]> {
    const page = await this.#scope.api.post<{ messages?: WireMessage[] } | undefined>('message/channel/sync', {
      limit: options.limit || FALLBACK_PAGE_SIZE,
      ...channelFields(channel),
      start_message_seq: options.startMessageSeq || 0,
      end_message_seq: options.endMessageSeq || 0,
      pull_mode: options.pullMode,
    });
    return listOf(page?.messages).map((message) => Convert.toMessage(message, this.#scope.im));
  }

  async syncMessageExtras(channel: ChannelRef, extraVersion: number, limit: number): Promise<MessageExtra[]> {
    const body = { ...channelFields(channel), extra_version: extraVersion, limit };
    const extras = await this.#scope.api.post<WireMessageExtra[]>('message/extra/sync', body);
    return listOf(extras).map((extra) => Convert.toMessageExtra(extra, this.#scope.im));
  }

  /** The message itself changes only when the server's command about it arrives. */
  revokeMessage({ channel, messageID, clientMsgNo }: Message): Promise<unknown> {
    const param = { ...channelFields(channel), message_id: messageID, client_msg_no: clientMsgNo };
    return this.#scope.api.post(buildUrl({ url: 'message/revoke', param }));
  }

  /** Everybody, the editor too, learns of the edit through the message's extra. */
  editMessage(
    messageID: string,
    messageSeq: number,
    channelID: string,
    channelType: number,
    contentJson: string,
  ): Promise<unknown> {
    return this.#scope.api.post('message/edit', {
      message_id: messageID,
      message_seq: messageSeq,
      ...channelFields({ channelID, channelType }),
      content_edit: contentJson,
    });
  }

  /** Deletes them for this user only. */
  async deleteMessages(messages?: readonly Message[]): Promise<void> {
    if (!messages?.length) return;
    const data = messages.map(({ messageID, channel, messageSeq }) => ({
      message_id: messageID,
      ...channelFields(channel),
      message_seq: messageSeq,
    }));
    const deleted = messages.map(({ channel, fromUID, clientMsgNo, messageID, messageSeq }) => {
      return { channel, fromUID, clientMsgNo, messageID, messageSeq };
    });
    await toldToOwnWindows(this.#scope.api.delete('message', { data }), { deleted });
  }

  /**
   * A person chat is counted in each space apart. `spaceId` names another than the current one. For whoever was removed
   * from a group, the service counts nothing any more.
   */
  async markConversationUnread(
    channel: ChannelRef,
    unread: number,
    spaceId?: string,
    options?: Pick<HttpRequest, 'keepalive'>,
  ): Promise<unknown> {
    try {
      const body = { ...channelFields(channel), unread: Math.max(unread || 0, 0) };
      const headers = spaceId ? { 'X-Space-Id': spaceId } : undefined;
      return await this.#scope.api.put('conversation/clearUnread', body, { ...options, headers });
    } catch (failure) {
      if (isForbidden(failure)) return undefined;
      console.error('Failed to mark conversation unread:', failure);
      throw failure;
    }
  }

  /** Clears this user's history up to the conversation's last message. */
  async clearConversationMessages(
    conversation: Pick<ImConversation, 'channel'> & Parameters<typeof lastSeqOf>[0],
  ): Promise<void> {
    const body = { ...channelFields(conversation.channel), message_seq: lastSeqOf(conversation) };
    await this.#scope.api.post('message/offset', body);
  }

  /**
   * It comes back with its next message, which is the first after the given one. For whoever was removed from a group, it
   * has gone already.
   */
  async deleteConversation({ channelID, channelType }: ChannelRef, upToSeq?: number): Promise<void> {
    const url = apiPath`conversations/${channelID}/${channelType}`;
    await this.#scope.api.delete(buildUrl({ url, param: { message_seq: upToSeq } })).catch((failure) => {
      if (!isForbidden(failure)) throw failure;
    });
  }
}
