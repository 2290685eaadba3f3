import type { FileMessageReference } from '@/conversation/ConversationHandle';
import { t } from '@/framework/text/i18n';
import type { LocaleFormatter } from '@/framework/text/localeFormatter';
import { CHANNEL_TYPE_GROUP, CHANNEL_TYPE_PERSON, type ChannelRef } from '@/imClient/channelIds';
import { textOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';
import { resolveFileUrl } from '@/messages/files/fileUrls';
import type { PreviewFile } from '@/messages/files/previewFile';
import { idOf, numberOf } from '@/messages/payload';

const DAY_MS = 24 * 60 * 60 * 1000;
const PICTURES = ['png', 'jpg', 'jpeg', 'gif', 'bmp', 'webp'];

/** An entry of a conversation's list of files. */
export interface ConversationFile {
  /** Of the file's message. */
  id: string;
  messageSeq: number;
  name: string;
  extension: string;
  /** Empty when the sender's address isn't safe. */
  url: string;
  sourceUrl: string;
  size: number;
  category: string;
  senderUid: string;
  senderName: string;
  /** Seconds. */
  timestamp: number;
}

export function conversationFileOf(record: JsonObject): ConversationFile {
  const [name, sourceUrl] = [textOf(record.name), textOf(record.url)];
  return {
    id: idOf(record.message_id),
    messageSeq: numberOf(record.message_seq),
    // Pictures and videos may come without a name.
    name: name || sourceUrl.split(/[?#]/)[0]?.split('/').at(-1) || t('base.messageFile.unknownFile'),
    extension: name.includes('.') ? name.slice(name.lastIndexOf('.') + 1) : '',
    url: resolveFileUrl(sourceUrl),
    sourceUrl,
    size: numberOf(record.size),
    category: textOf(record.category),
    senderUid: textOf(record.from_uid),
    senderName: textOf(record.from_name),
    timestamp: numberOf(record.timestamp),
  };
}

export function isImageType({ category, extension }: ConversationFile): boolean {
  return category === 'image' || PICTURES.includes(extension.toLowerCase());
}

/** The conversation whose files are listed: the file's own, else the group beside which it shows. */
export function channelOfFiles(file: PreviewFile, groupNo: string | undefined): ChannelRef | undefined {
  const channelID = file.sourceChannelId || groupNo;
  const channelType = file.sourceChannelType || (groupNo ? CHANNEL_TYPE_GROUP : CHANNEL_TYPE_PERSON);
  return channelID ? { channelID, channelType } : undefined;
}

/** The entry as a preview. Its conversation is the listed one, which the file shown before need not name. */
export function previewOf(entry: ConversationFile, listed: ChannelRef | undefined): PreviewFile {
  const { id, messageSeq, senderUid, url, sourceUrl, name, extension, size, category } = entry;
  return {
    url,
    sourceUrl,
    name,
    extension,
    size,
    category,
    sourceChannelId: listed?.channelID,
    sourceChannelType: listed?.channelType,
    messageId: id,
    messageSeq,
    fromUID: senderUid,
    conversationDigest: digestOf(entry),
    attachmentIndex: 0,
  };
}

function digestOf({ category, name }: ConversationFile): string {
  if (category === 'image' || category === 'video') return t(`base.threadPanel.digest.${category}`);
  return category ? t('base.threadPanel.digest.file', { values: { name } }) : name;
}

/** None for a file whose message isn't known. */
export function replyTo(file: PreviewFile): FileMessageReference | undefined {
  const { messageId, messageSeq, fromUID, sourceChannelId: channelId, sourceChannelType: channelType } = file;
  if (!messageId || !messageSeq || !fromUID || !channelId || !channelType) return undefined;
  return { messageId, messageSeq, fromUID, channelId, channelType, conversationDigest: file.conversationDigest ?? '' };
}

/** When a file was sent. Its days are periods of 24 hours, not those of the calendar. */
export function formatTime(timestamp: number, format: LocaleFormatter, now = Date.now()): string {
  if (!timestamp) return '';
  const time = timestamp * 1000;
  const days = Math.floor((now - time) / DAY_MS);
  if (days <= 0) return format.time(time, { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' });
  if (days < 7) return format.relativeTime(-days, 'day');
  const year = new Date(time).getFullYear() === new Date(now).getFullYear() ? undefined : 'numeric';
  return format.date(time, { year, month: 'short', day: 'numeric' });
}
