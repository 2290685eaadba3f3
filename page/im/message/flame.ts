import type { MessageContent } from '@/imClient/contents';

/** Burn after reading: this client never shows, copies or passes on what such a content says. */
export function isFlameContent(content: Pick<MessageContent, 'contentObj'> | undefined): boolean {
  return content?.contentObj?.flame === 1;
}
