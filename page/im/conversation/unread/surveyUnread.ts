import { PullMode } from '@/imClient/frames';
import { SyncMessageOptions } from '../../model/messagePaging';
import { isFromOtherSpace } from '../../model/spaceRules';
import type { ConversationHost } from '../conversationHost';

const PAGE_SIZE = 100;
const MAX_PAGES = 10;

export interface UnreadSurvey {
  /** The sequence before the first unread message. */
  readSeq: number;
  /** The sequences after it that don't count. */
  unshown: number[];
}

/**
 * A person chat runs through several spaces, so its unread messages can't be counted back by their sequences. This
 * reads back from the last of them until it has met them all. What lies beyond its pages is taken to be of this space.
 */
export async function surveyUnread({ channel, env }: ConversationHost, count: number, lastSeq: number) {
  const survey: UnreadSurvey = { readSeq: lastSeq, unshown: [] };
  let left = count;
  for (let pages = 0; pages < MAX_PAGES && left > 0 && survey.readSeq > 0; pages++) {
    const options = new SyncMessageOptions({
      startMessageSeq: survey.readSeq,
      pullMode: PullMode.down,
      limit: PAGE_SIZE,
    });
    const page = await env.conversationProvider.syncMessages(channel, options);
    if (page.length === 0) break;
    for (const message of page.toReversed()) {
      if (left === 0) break;
      const counts = message.header.reddot && !message.send && !message.isDeleted;
      if (counts && !isFromOtherSpace(channel, message, env)) left--;
      else survey.unshown.push(message.messageSeq);
      survey.readSeq = message.messageSeq - 1;
    }
  }
  return { ...survey, readSeq: Math.max(0, survey.readSeq - left) };
}
