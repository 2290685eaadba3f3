import { type MessageContent, PlainTextContent } from '@/imClient/contents';
import type { Message, StreamChunk } from '@/imClient/records';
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

/** The content that a page of the history has for the same message. */
function joinStream(start: PlainTextContent, chunks: readonly StreamChunk[]): PlainTextContent {
  const texts = [start, ...chunks.map((chunk) => chunk.content)].filter((each) => each instanceof PlainTextContent);
  const written = texts.map(({ text, unmaskedText }) => unmaskedText ?? text).join('');
  const whole: PlainTextContent = Object.create(start);
  return Object.assign(whole, {
    text: texts.map(({ text }) => text).join(''),
    unmaskedText: written,
    contentObj: { ...start.contentObj, content: written },
  });
}
