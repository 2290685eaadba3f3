/*
 * Words the notice that a chat was summarised, for a sender given by the caller. The payload's
 * name merely helps out, and the digest names nobody.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { t } from '@/framework/text/i18n';
import { personName } from '@/im/channels/channelName';
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import { MessageContent, nameOf, textOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';

/** Somebody had the group's chat summarised. */
export class SummaryNotifyContent extends MessageContent {
  fromUID = '';
  fromName = '';

  override get contentType(): number {
    return MessageContentTypeConst.summaryNotify;
  }

  override get conversationDigest(): string {
    return t('base.message.summaryNotify.action');
  }

  /** Takes the sender of the message: the uid in the payload could name anybody. */
  tipForSender(uid: string): string {
    // Three steps: the reader's own uid gives “you”, another goes to personName with the payload's
    // name, and an empty result gives the wording for an unknown person.
    const name =
      uid === ZERuv.loginInfo.uid
        ? t('base.message.summaryNotify.you')
        : personName(uid, this.fromName) || t('base.message.summaryNotify.unknown');
    return t('base.message.summaryNotify.text', { values: { name } });
  }

  override decodeJSON(json: JsonObject): void {
    this.fromUID = textOf(json.from_uid).trim();
    // Trimmed so that a name of mere spaces becomes empty and can't pass for one.
    this.fromName = nameOf(json.from_name).trim();
  }

  override encodeJSON(): JsonObject {
    return { from_uid: this.fromUID, from_name: this.fromName };
  }
}
