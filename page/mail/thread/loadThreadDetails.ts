import type { MailMessage } from '../gateway/records';

const THREAD_DETAIL_LIMIT = 20;
const THREAD_DETAIL_CONCURRENCY = 5;

/**
 * Fetches the thread around a mail: that mail first, then the latest others. One that can't be fetched is left out. It
 * fetches no further once the result isn't wanted any more.
 */
export async function loadThreadDetails(
  current: MailMessage,
  threadMessageIds: readonly string[],
  getMessage: (id: string) => Promise<MailMessage>,
  isWanted: () => boolean = () => true,
): Promise<MailMessage[]> {
  const ids = [...new Set(threadMessageIds)].filter((id) => id !== current.id).slice(1 - THREAD_DETAIL_LIMIT);
  const details: (MailMessage | undefined)[] = [];
  const waiting = ids.entries();

  async function work() {
    for (const [index, id] of waiting) {
      if (!isWanted()) return;
      details[index] = await getMessage(id).catch(() => undefined);
    }
  }
  await Promise.all(Array.from({ length: THREAD_DETAIL_CONCURRENCY }, work));
  return [current, ...details.filter((message) => message !== undefined)];
}
