import { getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { i18n, t } from '@/framework/text/i18n';
import { CHANNEL_TYPE_GROUP, CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { contentDigest } from '../digest/messageDigest';
import { webhookNameOf } from '../webhook/webhookSender';
import type { MergeforwardContent } from './mergeforwardContent';

const PREVIEW_LINES = 4;

export function historyTitle({ channelType, users }: MergeforwardContent): string {
  if (channelType === CHANNEL_TYPE_GROUP) return t('base.mergeForward.groupChatHistory');
  const people = users.flatMap(({ name }) => name || []);
  if (people.length === 0) return t('base.mergeForward.chatHistory');
  const locale = i18n.getLocale();
  const names = locale === 'zh-CN' ? people.join('、') : new Intl.ListFormat(locale, { style: 'short' }).format(people);
  return t('base.mergeForward.userChatHistory', { values: { names } });
}

/** The first messages, each after the name of its sender where one is known. */
export function previewLines({ msgs, users }: MergeforwardContent, nested: boolean): string[] {
  return msgs.slice(0, PREVIEW_LINES).map((message) => {
    const { fromUID, content } = message;
    const user = users.find(({ uid }) => uid === fromUID);
    const cached = getCurrentImChannelInfo({ channelID: fromUID, channelType: CHANNEL_TYPE_PERSON });
    const name = user?.name || webhookNameOf(message) || (nested ? cached?.title : user?.uid);
    return [name, contentDigest(content)].filter(Boolean).join(nested ? ': ' : '：');
  });
}
