/*
 * Holds the person whom a card message presents and converts between the fields and the payload.
 * The payload's `avatar` is kept as `storedAvatar`. The `avatar` getter falls back on an address
 * made from the uid when that is empty, while `encodeJSON` writes the stored value, so the derived
 * address stays out of the payload.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { t } from '@/framework/text/i18n';
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import { MessageContent, nameOf, textOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';

/** A person's contact card. */
export class Card extends MessageContent {
  uid = '';
  name = '';
  /** Goes along with a friend request that is made from the card. */
  vercode = '';
  storedAvatar = '';

  override get contentType(): number {
    return MessageContentTypeConst.card;
  }

  override get conversationDigest(): string {
    return t('base.message.digest.card');
  }

  get avatar(): string {
    return this.storedAvatar || ZERuv.shared.avatarUser(this.uid);
  }

  override decodeJSON(json: JsonObject): void {
    this.uid = nameOf(json.uid);
    this.name = nameOf(json.name);
    this.vercode = textOf(json.vercode);
    this.storedAvatar = textOf(json.avatar);
  }

  override encodeJSON(): JsonObject {
    return { name: this.name, uid: this.uid, vercode: this.vercode, avatar: this.storedAvatar };
  }
}
