import { ZERuv } from '@/framework/app/ZERuv';
import { t } from '@/framework/text/i18n';
import { personName } from '@/im/channels/channelName';
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import { MessageContent, nameOf, textOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';

/** Somebody took a screenshot of the chat. */
export class ScreenshotContent extends MessageContent {
  fromUID = '';
  fromName = '';

  override get contentType(): number {
    return MessageContentTypeConst.screenshot;
  }

  /** Takes the sender of the message: the uid in the payload could name anybody. */
  tipForSender(uid: string): string {
    const name = uid === ZERuv.loginInfo.uid ? t('base.message.screenshot.you') : personName(uid, this.fromName);
    return t('base.message.screenshot.text', { values: { name } });
  }

  override get conversationDigest(): string {
    return this.tipForSender(this.fromUID);
  }

  override decodeJSON(json: JsonObject): void {
    this.fromUID = textOf(json.from_uid);
    this.fromName = nameOf(json.from_name);
  }
}
