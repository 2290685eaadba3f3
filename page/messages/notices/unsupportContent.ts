import { t } from '@/framework/text/i18n';
import { MessageContent } from '@/imClient/contents';

/** Of a type that the client knows of, and leaves to the phone. */
export class UnsupportContent extends MessageContent {
  override get conversationDigest(): string {
    return t('base.message.unsupport.tip');
  }
}
