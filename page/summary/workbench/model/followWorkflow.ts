import { wait } from '@/im/services/wait';
import { systemClock } from '@/imClient/clock';
import { normalizeWorkspaceError } from '../protocol/errors';

const INTERVAL_MS = 3000;
const LONGEST_PAUSE_MS = 30_000;
const MAX_FAILURES = 5;

/**
 * Looks again and again until `look` answers that there is nothing left to wait for. The pauses grow with each failure
 * in a row. One failure too many is thrown, and so is the signal's reason.
 */
export async function followWorkflow(look: () => Promise<boolean>, signal: AbortSignal): Promise<void> {
  for (let failures = 0; ; ) {
    await wait(systemClock, Math.min(INTERVAL_MS * 2 ** failures, LONGEST_PAUSE_MS), signal);
    try {
      if (await look()) return;
      failures = 0;
    } catch (failure) {
      if (!normalizeWorkspaceError(failure).retryable || ++failures === MAX_FAILURES) throw failure;
    }
  }
}
