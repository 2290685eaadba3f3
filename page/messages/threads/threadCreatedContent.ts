/*
 * Decodes the message that announces a new thread in a group and supplies its one-line digest.
 * Decoding passes the payload's values through converting helpers into fields with plain defaults,
 * and the digest then reads the decoded thread name. One field does not come from the payload:
 * decoding asks the running client how far it has heard the thread, so a runtime must exist by
 * then.
 */
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { t } from '@/framework/text/i18n';
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import { CHANNEL_TYPE_THREAD } from '@/imClient/channelIds';
import { MessageContent, nameOf, textOf } from '@/imClient/contents';
import { isJsonObject, type JsonObject } from '@/imClient/frames';
import { lastSeqOf } from '@/imClient/records';
import { amountOf, recordsOf } from '../payload';

/** Tells a group that a thread was begun in it. */
export class ThreadCreatedContent extends MessageContent {
  /** The beginning of the thread's first message. */
  content = '';
  /** The creator. */
  from_uid = '';
  from_name = '';
  short_id = '';
  channel_id = '';
  channel_type = CHANNEL_TYPE_THREAD;
  thread_name = '';
  message_count = 0;
  /** The thread's newest message when they were counted. */
  countedTo = 0;
  last_message?: { from_uid: string; from_name: string; content: string; timestamp: number };
  participants: { uid: string; name: string }[] = [];

  override get contentType(): number {
    return MessageContentTypeConst.threadCreated;
  }

  override get conversationDigest(): string {
    return t('base.threadCreated.digest', { values: { name: this.thread_name } });
  }

  override decodeJSON(json: JsonObject): void {
    this.content = nameOf(json.content);
    this.from_uid = nameOf(json.from_uid);
    this.from_name = nameOf(json.from_name);
    this.short_id = textOf(json.short_id);
    this.channel_id = textOf(json.channel_id);
    // A falsy amount such as 0 gives way to the thread type, so a decoded content never has
    // channel type 0.
    this.channel_type = amountOf(json.channel_type) || CHANNEL_TYPE_THREAD;
    this.thread_name = nameOf(json.thread_name);
    this.message_count = amountOf(json.message_count);
    // Needs `channel_id`, which must be set above first. It is a snapshot of the client's own
    // conversations, so decoding the same payload later can give another number.
    this.countedTo = lastSeqOfThread(this.channel_id);
    this.participants = recordsOf(json.participants).map(({ uid, name }) => ({ uid: nameOf(uid), name: nameOf(name) }));
    const last = json.last_message;
    // Without an object here the field stays undefined, which readers must allow for.
    if (isJsonObject(last)) {
      this.last_message = {
        from_uid: nameOf(last.from_uid),
        from_name: nameOf(last.from_name),
        content: textOf(last.content),
        timestamp: amountOf(last.timestamp),
      };
    }
  }
}

/** As far as the client has heard. */
export function lastSeqOfThread(channelID: string): number {
  const { conversationManager } = currentImRuntime();
  return lastSeqOf(conversationManager.findConversation({ channelID, channelType: CHANNEL_TYPE_THREAD }));
}
