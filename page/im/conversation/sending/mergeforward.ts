import { type MessageContent, UploadContent } from '@/imClient/contents';
import { Message } from '@/imClient/records';
import { getEffectiveContent } from '../../message/effectiveContent';
import type { MessageWrap } from '../../message/messageWrap';
import { MessageContentTypeConst } from '../../model/contentTypes';

export class InteractiveCardForwardBlockedError extends Error {
  override readonly name = 'InteractiveCardForwardBlockedError';

  constructor() {
    super('interactive card with inputs or submit cannot be forwarded');
  }
}

/** The content classes belong to the message display, which builds on this layer and so hands them in. */
export interface MergeforwardKit<Content> {
  isCardForwardable(card: MessageContent): boolean;
  create(channelType: number, users: { uid: string; name?: string }[], messages: Message[]): Content;
}

/** Forwards each message as it reads now. Throws when one may not be forwarded, or can't be yet. */
export function buildMergeforwardContent<Content>(
  channelType: number,
  selected: readonly MessageWrap[],
  kit: MergeforwardKit<Content>,
): Content {
  const messages = selected.map(({ message }) => asItReads(message));
  // It would travel without an address, and be a broken picture for everybody else.
  if (messages.some(({ content }) => content instanceof UploadContent && content.file && !content.isStored)) {
    throw new Error('a file that is not uploaded yet cannot be forwarded');
  }
  const cards = messages.filter(({ contentType }) => contentType === MessageContentTypeConst.interactiveCard);
  if (!cards.every(({ content }) => kit.isCardForwardable(content))) throw new InteractiveCardForwardBlockedError();
  const users = new Map(selected.map(({ fromUID: uid, from }) => [uid, { uid, name: from?.title }]));
  return kit.create(channelType, [...users.values()], messages);
}

function asItReads(message: Message): Message {
  const content = getEffectiveContent(message);
  return content === message.content ? message : Object.assign(new Message(message.channel), message, { content });
}
