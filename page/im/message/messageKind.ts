import { BuiltInContentType } from '@/imClient/contents';
import type { Message } from '@/imClient/records';
import { MessageContentTypeConst as Type } from '../model/contentTypes';

export type MessageKind = 'reply' | 'text' | 'image_file';

/** The rough kind of a message, for analytics. */
export function inferMsgType({ content }: Pick<Message, 'content'>): MessageKind | undefined {
  const { reply, contentType } = content;
  if (reply?.messageID) return 'reply';
  if (contentType === BuiltInContentType.text || contentType === Type.richText) return 'text';
  return contentType === Type.image || contentType === Type.file ? 'image_file' : undefined;
}
