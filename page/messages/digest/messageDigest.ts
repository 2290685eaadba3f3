import { ZERuv } from '@/framework/app/ZERuv';
import { cutText } from '@/framework/format/cutText';
import { t } from '@/framework/text/i18n';
import { personName } from '@/im/channels/channelName';
import { getEffectiveContent } from '@/im/message/effectiveContent';
import { isFlameContent } from '@/im/message/flame';
import { MessageContentTypeConst as Type } from '@/im/model/contentTypes';
import { type MessageContent, NoticeContent, PlainTextContent } from '@/imClient/contents';
import type { Message } from '@/imClient/records';
import { showsNothing } from '../markdown/showsNothing';
import { ScreenshotContent } from '../summary/screenshotContent';
import { withMasks } from '../text/maskedText';
import { personSending, webhookNameOf } from '../webhook/webhookSender';
import { textReader } from './textReader';

/** As much as anybody types. A line of megabytes would hold up every view that shows its beginning. */
const LONGEST_DIGEST = 5000;

/** What stands for a message. Of a long text it goes on to the end of the line that has enough characters, if that is near. */
export function messageDigest(message: Message, enough?: number): string {
  const { remoteExtra, isDeleted, fromUID } = message;
  if (isDeleted) return '';
  if (remoteExtra.revoke) return revokeTip(message);
  const content = getEffectiveContent(message);
  return content instanceof ScreenshotContent ? content.tipForSender(fromUID) : contentDigest(content, enough);
}

export function contentDigest(content: MessageContent, enough = Number.POSITIVE_INFINITY): string {
  if (isFlameContent(content)) return t('base.message.flame.unavailable');
  const whole = cutText(content.conversationDigest, Math.min(LONGEST_DIGEST, 4 * enough));
  const end = whole.indexOf('\n', enough);
  const digest = end < 0 ? whole : whole.slice(0, end);
  return [read(digest, content), digest].find((text) => !showsNothing(text)) ?? t('base.message.digest.other');
}

function read(digest: string, content: MessageContent): string {
  if (!(content instanceof PlainTextContent)) return digest;
  const text = withMasks(digest, content.unmaskedText);
  return textReader.current?.(text) ?? text;
}

/** A notice and a revoked message are sentences about somebody, not words of their sender. */
export function isSaidBySender({ content, contentType, remoteExtra, isDeleted }: Message): boolean {
  const isNotice =
    content instanceof NoticeContent || contentType === Type.screenshot || contentType === Type.summaryNotify;
  return !(isNotice || remoteExtra.revoke || isDeleted);
}

/** The person whose name a view needs to draw the message. A webhook is none: its messages carry its name. */
export function personNamedIn({ fromUID, remoteExtra: { revoke, revoker } }: Message) {
  const byOther = revoke && revoker && revoker !== ZERuv.loginInfo.uid;
  const uid = byOther ? revoker : fromUID;
  return personSending(uid);
}

/** Of that person or webhook; empty while it is unknown. */
export function nameIn(message: Message): string {
  const person = personNamedIn(message);
  return person ? personName(person.channelID, '', message.channel) : (webhookNameOf(message) ?? '');
}

export function revokeTip(message: Message): string {
  const revoker = message.remoteExtra.revoker || message.fromUID;
  const byMe = revoker === ZERuv.loginInfo.uid;
  const name = nameIn(message) || '--';
  if (revoker === message.fromUID) {
    return t('base.revoke.revokedMessage', { values: { name: byMe ? t('base.revoke.you') : name } });
  }
  return byMe
    ? t('base.revoke.revokedMemberMessageByYou', { values: { member: name } })
    : t('base.revoke.revokedMemberMessage', { values: { name } });
}
