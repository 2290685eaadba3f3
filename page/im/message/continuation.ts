import { MessageContentTypeConst } from '../model/contentTypes';

/** A pause this long ends a sender's run of bubbles. */
const MESSAGE_CONTINUATION_MAX_GAP_SEC = 600;

/** The place of a message in a run of one sender. */
export const BubblePosition = { unknown: 0, first: 1, middle: 2, last: 3, single: 4 } as const;
export type BubblePosition = (typeof BubblePosition)[keyof typeof BubblePosition];

/** What these rules read of a message record or of its wrapper. */
interface MessageLike {
  fromUID?: string;
  timestamp?: number;
  contentType?: number;
  content?: { contentType: number };
  remoteExtra?: { revoke: boolean };
}

const BOUNDARY_TYPES: ReadonlySet<number | undefined> = new Set([
  MessageContentTypeConst.time,
  MessageContentTypeConst.historySplit,
  MessageContentTypeConst.typing,
  MessageContentTypeConst.screenshot,
  MessageContentTypeConst.summaryNotify,
  MessageContentTypeConst.summaryTip,
]);

function contentTypeOf(message: MessageLike): number | undefined {
  return message.contentType ?? message.content?.contentType;
}

/** A row that is no bubble, and so ends a run on both sides. */
function isBoundaryMessage(message: MessageLike): boolean {
  return BOUNDARY_TYPES.has(contentTypeOf(message)) || Boolean(message.remoteExtra?.revoke);
}

export function isMessageContinuation(previous: MessageLike | undefined, next: MessageLike | undefined): boolean {
  if (!previous?.fromUID || previous.fromUID !== next?.fromUID) return false;
  if (isBoundaryMessage(previous) || isBoundaryMessage(next)) return false;
  const gap = Math.abs(Number(next.timestamp) - Number(previous.timestamp));
  return !Number.isFinite(gap) || gap < MESSAGE_CONTINUATION_MAX_GAP_SEC;
}
