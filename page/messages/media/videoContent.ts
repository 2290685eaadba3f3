/*
 * Carries a video message between JSON and fields. Decoding reads the addresses as texts and the
 * measures as amounts, and encoding writes the same six names back.
 */
import { t } from '@/framework/text/i18n';
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import { MessageContent, textOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';
import { amountOf } from '../payload';

/** A short video from another client. This one sends videos as files. */
export class VideoContent extends MessageContent {
  url = '';
  cover = '';
  /** Bytes. */
  size = 0;
  width = 0;
  height = 0;
  second = 0;

  override get contentType(): number {
    return MessageContentTypeConst.smallVideo;
  }

  override get conversationDigest(): string {
    return t('base.video.digest');
  }

  override decodeJSON(json: JsonObject): void {
    this.url = textOf(json.url);
    this.cover = textOf(json.cover);
    // `amountOf` gives 0 for a missing or negative number, so 0 can also mean that the sender told
    // nothing.
    this.size = amountOf(json.size);
    this.width = amountOf(json.width);
    this.height = amountOf(json.height);
    this.second = amountOf(json.second);
  }

  override encodeJSON(): JsonObject {
    // Only these six are returned; whatever else the decoded JSON held is not kept.
    const { url, cover, size, width, height, second } = this;
    return { url, cover, size, width, height, second };
  }
}
