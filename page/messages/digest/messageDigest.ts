import { ZERuv } from '@/framework/app/ZERuv';
import { getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { type TextKey, t } from '@/framework/text/i18n';
import { getImChannelDisplayName } from '@/im/channels/channelName';
import { MessageContentTypeConst as Type } from '@/im/model/contentTypes';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { type MessageContent, NoticeContent, textOf, UnknownContent } from '@/imClient/contents';
import type { Message } from '@/imClient/records';

/** For the contents that have no class to speak for them. */
const DIGEST_KEYS: Record<number, TextKey> = {
  [Type.image]: 'base.message.digest.image',
  [Type.gif]: 'base.message.digest.gif',
  [Type.voice]: 'base.message.digest.voice',
  [Type.smallVideo]: 'base.message.digest.video',
  [Type.location]: 'base.message.digest.location',
  [Type.card]: 'base.message.digest.card',
  [Type.file]: 'base.message.digest.file',
  [Type.mergeForward]: 'base.mergeForward.digest',
  [Type.lottieSticker]: 'base.message.digest.sticker',
  [Type.lottieEmojiSticker]: 'base.message.digest.sticker',
  [Type.richText]: 'base.message.digest.richText',
  [Type.joinOrganization]: 'base.message.digest.joinOrganization',
  [Type.interactiveCard]: 'base.message.digest.interactiveCard',
  [Type.docShareCard]: 'base.message.digest.docShareCardEmpty',
};

/** The one line that stands for a message. */
export function messageDigest(message: Message): string {
  const { remoteExtra, isDeleted } = message;
  if (isDeleted) return '';
  if (remoteExtra.revoke) return revokeTip(message);
  if (message.content.contentObj?.flame === 1) return t('base.message.flame.unavailable');
  return contentDigest((remoteExtra.isEdit && remoteExtra.contentEdit) || message.content);
}

export function contentDigest(content: MessageContent): string {
  const type = content instanceof UnknownContent ? content.realContentType : content.contentType;
  if (type === Type.threadCreated) {
    return t('base.threadCreated.digest', { values: { name: textOf(content.contentObj?.thread_name) } });
  }
  return content.conversationDigest || t(DIGEST_KEYS[type] ?? 'base.message.digest.other');
}

/** A notice and a revoked message are sentences about somebody, not words of their sender. */
export function isSaidBySender({ content, remoteExtra, isDeleted }: Message): boolean {
  return !(content instanceof NoticeContent || remoteExtra.revoke || isDeleted);
}

/** The person whose name a view needs to draw the message. */
export function personNamedIn({ fromUID, remoteExtra: { revoke, revoker } }: Message) {
  const byOther = revoke && revoker && revoker !== ZERuv.loginInfo.uid;
  return { channelID: byOther ? revoker : fromUID, channelType: CHANNEL_TYPE_PERSON };
}

function revokeTip(message: Message): string {
  const revoker = message.remoteExtra.revoker || message.fromUID;
  const byMe = revoker === ZERuv.loginInfo.uid;
  const name = getImChannelDisplayName(getCurrentImChannelInfo(personNamedIn(message))) || '--';
  if (revoker === message.fromUID) {
    return t('base.revoke.revokedMessage', { values: { name: byMe ? t('base.revoke.you') : name } });
  }
  return byMe
    ? t('base.revoke.revokedMemberMessageByYou', { values: { member: name } })
    : t('base.revoke.revokedMemberMessage', { values: { name } });
}
