import { HistorySplitContent, TimeContent } from '@/framework/format/separatorContents';
import { isSystemContentType } from '@/imClient/contentRegistry';
import { textOf } from '@/imClient/contents';
import { Message } from '@/imClient/records';
import { isFlameContent } from '../../message/flame';
import { MessageWrap } from '../../message/messageWrap';
import { MessageContentTypeConst } from '../../model/contentTypes';
import { isSummaryTipContent } from '../../services/messageClasses';

const REPEATED_NOTICE_WITHIN_SEC = 300;

/** The text by which a system notice is known as a repeat; empty for all that is never dropped. */
export function noticeTextOf({ contentType, content }: MessageWrap): string {
  if (!isSystemContentType(contentType)) return '';
  if (isSummaryTipContent(content) || isSummaryTipContent(content.contentObj)) return '';
  const text = 'displayText' in content ? textOf(content.displayText) : '';
  // Two requests to join can read the same, and each has to be decided.
  return text && `${text}\n${content.contentObj?.invite_no ?? ''}`;
}

/** For two notices that follow each other. After another one the same words are news again. */
export function isRepeatOf(notice: MessageWrap | undefined, last: MessageWrap | undefined): boolean {
  if (!notice || !last || noticeTextOf(notice) !== noticeTextOf(last)) return false;
  return Math.abs(notice.timestamp - last.timestamp) < REPEATED_NOTICE_WITHIN_SEC;
}

export function isSameDay(a: MessageWrap, b: MessageWrap): boolean {
  const [one, other] = [new Date(a.timestamp * 1000), new Date(b.timestamp * 1000)];
  return (
    one.getDate() === other.getDate() &&
    one.getMonth() === other.getMonth() &&
    one.getFullYear() === other.getFullYear()
  );
}

/** The day marker that stands before a message. */
export function getTimeMessage({ channel, timestamp }: MessageWrap): MessageWrap {
  const marker = new Message(channel, new TimeContent(timestamp));
  return new MessageWrap(Object.assign(marker, { timestamp, clientMsgNo: String(timestamp) }));
}

/** The marker between a message that was read and the unread ones. */
export function getHistorySplit({ channel, messageSeq }: MessageWrap): MessageWrap {
  const marker = new Message(channel, new HistorySplitContent());
  return new MessageWrap(Object.assign(marker, { clientMsgNo: `split-${messageSeq}` }));
}

export function isTimeMarker(row: MessageWrap | undefined): boolean {
  return row?.content instanceof TimeContent;
}

export function isHistorySplit(row: MessageWrap | undefined): boolean {
  return row?.content instanceof HistorySplitContent;
}

const UNSELECTABLE_TYPES: ReadonlySet<number> = new Set([
  MessageContentTypeConst.time,
  MessageContentTypeConst.historySplit,
  MessageContentTypeConst.typing,
  MessageContentTypeConst.threadCreated,
]);

export function isMessageSelectable(
  message: Pick<Message, 'content' | 'contentType' | 'remoteExtra'> | undefined,
): boolean {
  if (!message || message.remoteExtra.revoke || isFlameContent(message.content)) return false;
  return !UNSELECTABLE_TYPES.has(message.contentType);
}
