/*
 * Holds the place that a location message names. Decoding fills the fields from the payload's
 * JSON, and the getters give the message's type and its digest.
 */
import { t } from '@/framework/text/i18n';
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import { MessageContent, nameOf, textOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';
import { numericOf } from '../payload';

export class LocationContent extends MessageContent {
  /** Degrees. */
  lng = 0;
  lat = 0;
  title = '';
  address = '';
  /** A map picture of the place. */
  img = '';

  override get contentType(): number {
    return MessageContentTypeConst.location;
  }

  override get conversationDigest(): string {
    return t('base.message.digest.location');
  }

  override decodeJSON(json: JsonObject): void {
    // A coordinate may come as a number or as its text. Values beyond the globe are kept here;
    // `mapAddress` clamps them.
    this.lng = numericOf(json.lng);
    this.lat = numericOf(json.lat);
    this.title = nameOf(json.title);
    this.address = nameOf(json.address);
    this.img = textOf(json.img);
  }
}
