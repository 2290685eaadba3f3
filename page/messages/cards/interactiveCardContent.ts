/*
 * Holds a card message and translates it between the snake_case JSON of the wire and typed fields.
 * Decoding puts a fallback in place of fields that are missing or of the wrong type, and encoding
 * leaves out the optional ones that hold nothing. Forwarding relies on this pair: it encodes a
 * card, adds an origin and decodes the result into a new object.
 */
import { t } from '@/framework/text/i18n';
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import { MessageContent, textOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';
import { recordOf } from '../payload';

/** An Adaptive Cards document from a bot or an incoming webhook. */
export class InteractiveCardContent extends MessageContent {
  card: JsonObject = {};
  /** The card in words. */
  plain = '';
  cardVersion = '';
  profile = '';
  renderProfile = '';
  /**
   * Undefined means that no number was given, which differs from 0.
   */
  cardSeq?: number;
  transient?: boolean;
  /** Of a forwarded card: the trusted sender that it came from. */
  forwardedFromUID = '';

  override get contentType(): number {
    return MessageContentTypeConst.interactiveCard;
  }

  override get conversationDigest(): string {
    // Words of nothing but blanks count as none, and the translated general label stands in.
    return this.plain.trim() ? this.plain : t('base.message.digest.interactiveCard');
  }

  /**
   * Every field is assigned, so decoding into a used object leaves nothing of the earlier card
   * behind.
   */
  override decodeJSON(json: JsonObject): void {
    this.card = recordOf(json.card);
    this.plain = textOf(json.plain);
    this.cardVersion = textOf(json.card_version);
    this.profile = textOf(json.profile);
    this.renderProfile = textOf(json.render_profile);
    this.cardSeq = typeof json.card_seq === 'number' ? json.card_seq : undefined;
    this.transient = typeof json.transient === 'boolean' ? json.transient : undefined;
    this.forwardedFromUID = textOf(json.forwarded_from_uid);
  }

  override encodeJSON(): JsonObject {
    const { card, plain, cardVersion, profile, renderProfile, cardSeq, transient, forwardedFromUID } = this;
    // Spreading `''` or `false` adds no key, so blank texts vanish. The sequence and the transient
    // flag are compared with undefined instead, because 0 and `false` must be sent.
    return {
      card,
      plain,
      card_version: cardVersion,
      profile,
      ...(renderProfile.trim() && { render_profile: renderProfile }),
      ...(cardSeq !== undefined && { card_seq: cardSeq }),
      ...(transient !== undefined && { transient }),
      ...(forwardedFromUID.trim() && { forwarded_from_uid: forwardedFromUID }),
    };
  }
}
