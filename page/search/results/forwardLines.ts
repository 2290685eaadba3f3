import { type TextKey, t } from '@/framework/text/i18n';
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import type { GetSender } from '../service/dataSources';
import type { ForwardInnerMessage, SearchForward } from '../service/searchRecords';
import { readMarks } from './highlights';

const SHOWN_MESSAGES = 4;

const PLACEHOLDERS: Record<number, TextKey> = {
  [MessageContentTypeConst.image]: 'base.channelSearch.forward.placeholder.image',
  [MessageContentTypeConst.smallVideo]: 'base.channelSearch.forward.placeholder.video',
  [MessageContentTypeConst.file]: 'base.channelSearch.forward.placeholder.file',
};

/** The first messages of a forwarded history, and a note on those that aren't shown. */
export function forwardLines(forward: SearchForward, getSender: GetSender): { lines: string[]; note?: string } {
  const { innerMessages = [], childCount = 0 } = forward;
  const lines = innerMessages.slice(0, SHOWN_MESSAGES).map((inner) => formatForwardInnerMessage(inner, getSender));
  const count = Math.max(innerMessages.length, childCount) - lines.length;
  const key = lines.length > 0 ? 'base.channelSearch.forward.more' : 'base.channelSearch.forward.childCount';
  return { lines, note: count > 0 ? t(key, { values: { count } }) : undefined };
}

function formatForwardInnerMessage(inner: ForwardInnerMessage, getSender: GetSender): string {
  const text = inner.text || t(PLACEHOLDERS[inner.type] ?? 'base.channelSearch.forward.placeholder.message');
  const name = senderNameOf(inner, getSender);
  return !name || beginsWithName(readMarks(text).text.trimStart(), name.trim()) ? text : `${name}：${text}`;
}

function beginsWithName(line: string, name: string): boolean {
  return line.startsWith(name) && /^\s*[:：]/.test(line.slice(name.length));
}

function senderNameOf({ senderName, senderUid }: ForwardInnerMessage, getSender: GetSender): string {
  if (senderName || !senderUid) return senderName ?? '';
  const { name } = getSender(senderUid);
  return name === senderUid ? '' : name;
}
