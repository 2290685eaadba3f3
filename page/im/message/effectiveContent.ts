import { type MessageContent, PlainTextContent } from '@/imClient/contents';
import type { Message, StreamChunk } from '@/imClient/records';
import { ProhibitwordsService } from '../services/prohibitwordsService';
import { isFlameContent } from './flame';

/** What a message says by now: its edit, else all that has arrived of a stream. An edit doesn't lift burn-after-reading. */
export function getEffectiveContent({
  content,
  remoteExtra,
  streams = [],
}: Pick<Message, 'content' | 'remoteExtra' | 'streams'>): MessageContent {
  if (isFlameContent(content)) return content;
  if (remoteExtra.isEdit && remoteExtra.contentEdit) return remoteExtra.contentEdit;
  return content instanceof PlainTextContent && streams.length > 0 ? joinStream(content, streams) : content;
}

/** The content that a page of the history has for the same message. A prohibited word may lie in several chunks. */
function joinStream(start: PlainTextContent, chunks: readonly StreamChunk[]): PlainTextContent {
  const texts = [start, ...chunks.map((chunk) => chunk.content)].filter((each) => each instanceof PlainTextContent);
  const text = texts.map((each) => each.unmaskedText ?? each.text).join('');
  const contentObj = { ...start.contentObj, content: text };
  const whole: PlainTextContent = Object.assign(Object.create(start), { text, unmaskedText: text, contentObj });
  ProhibitwordsService.shared.maskContent(whole);
  return whole;
}
