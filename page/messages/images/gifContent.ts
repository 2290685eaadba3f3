/*
 * Holds the address and size of a GIF message. `decodeJSON` fills them through `textOf` and
 * `amountOf`; before it has run, the address is empty and both measures are 0.
 */
import { t } from '@/framework/text/i18n';
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import { MessageContent, textOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';
import { amountOf } from '../payload';

export class GifContent extends MessageContent {
  url = '';
  width = 0;
  height = 0;

  override get contentType(): number {
    return MessageContentTypeConst.gif;
  }

  override get conversationDigest(): string {
    return t('base.message.digest.gif');
  }

  override decodeJSON(json: JsonObject): void {
    this.url = textOf(json.url);
    this.width = amountOf(json.width);
    this.height = amountOf(json.height);
  }
}
