import { t } from '@/framework/text/i18n';
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import { textOf, UploadContent } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';
import { amountOf } from '../payload';

/** A recording in the AMR format. This client plays them and makes none. */
export class VoiceContent extends UploadContent {
  /** Seconds. */
  timeTrad = 0;
  /** Base64, one byte for each sample. */
  waveform = '';

  override get contentType(): number {
    return MessageContentTypeConst.voice;
  }

  override get conversationDigest(): string {
    return t('base.message.digest.voice');
  }

  override decodeJSON(json: JsonObject): void {
    this.timeTrad = amountOf(json.timeTrad);
    this.waveform = textOf(json.waveform);
  }
}
