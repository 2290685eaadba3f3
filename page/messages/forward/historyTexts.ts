/*
 * Builds the short texts that stand for a forwarded history: a title from the people in it, and
 * preview lines from its first messages. Both take the content as it is and change nothing in it.
 */
import { i18n, t } from '@/framework/text/i18n';
import { personName } from '@/im/channels/channelName';
import { CHANNEL_TYPE_GROUP } from '@/imClient/channelIds';
import { nameOf } from '@/imClient/contents';
import { contentDigest } from '../digest/messageDigest';
import { webhookNameOf } from '../webhook/webhookSender';
import type { MergeforwardContent } from './mergeforwardContent';

const PREVIEW_LINES = 4;

export function historyTitle({ channelType, users }: MergeforwardContent): string {
  if (channelType === CHANNEL_TYPE_GROUP) return t('base.mergeForward.groupChatHistory');
  // The empty array makes `flatMap` drop a person without a name, so the list has no gaps.
  const people = users.flatMap(({ uid, name }) => personName(uid, name) || []);
  if (people.length === 0) return t('base.mergeForward.chatHistory');
  const locale = i18n.getLocale();
  const names = locale === 'zh-CN' ? people.join('、') : new Intl.ListFormat(locale, { style: 'short' }).format(people);
  return t('base.mergeForward.userChatHistory', { values: { names: nameOf(names) } });
}

/** The first messages, each after the name of its sender where one is known. */
export function previewLines({ msgs, users }: MergeforwardContent, nested: boolean): string[] {
  return msgs.slice(0, PREVIEW_LINES).map((message) => {
    const { fromUID, content } = message;
    const user = users.find(({ uid }) => uid === fromUID);
    // The first name that isn't empty wins. A bare uid is the last resort of an outer history; in
    // a nested one the result is then false, and the digest stands alone without a colon.
    const name = personName(fromUID, user?.name) || webhookNameOf(message) || (!nested && user?.uid);
    return [name, contentDigest(content)].filter(Boolean).join(nested ? ': ' : '：');
  });
}
