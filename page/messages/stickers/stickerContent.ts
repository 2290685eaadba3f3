/*
 * Carries a sticker message between its payload and four text fields, which encodeJSON writes back
 * under the same keys that decodeJSON reads. The digest is a fixed translated phrase, whatever the
 * sticker.
 */
import { t } from '@/framework/text/i18n';
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import { MessageContent, textOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';

/** Stands for both content types of stickers, and always goes out as the first. */
export class LottieSticker extends MessageContent {
  url = '';
  category = '';
  placeholder = '';
  format = '';

  override get contentType(): number {
    return MessageContentTypeConst.lottieSticker;
  }

  /**
   * Translated at each reading, so a digest asked for after a change of language comes in the new
   * one.
   */
  override get conversationDigest(): string {
    return t('base.message.digest.sticker');
  }

  override encodeJSON(): JsonObject {
    return { url: this.url, category: this.category, placeholder: this.placeholder, format: this.format };
  }

  override decodeJSON(json: JsonObject): void {
    this.url = textOf(json.url);
    this.category = textOf(json.category);
    this.placeholder = textOf(json.placeholder);
    this.format = textOf(json.format);
  }
}
