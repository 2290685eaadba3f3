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

  get tip(): string {
    const name =
      this.fromUID === ZERuv.loginInfo.uid ? t('base.message.screenshot.you') : personName(this.fromUID, this.fromName);
    return t('base.message.screenshot.text', { values: { name } });
  }

  override get conversationDigest(): string {
    return this.tip;
  }

  override decodeJSON(json: JsonObject): void {
    this.fromUID = textOf(json.from_uid);
    this.fromName = nameOf(json.from_name);
  }
}
