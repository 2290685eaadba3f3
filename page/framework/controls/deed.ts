import { extractErrorMsg } from '../rest/normalizeApiError';
import { type TextKey, t } from '../text/i18n';
import type { ToastOptions } from './ToastCard';
import { type ToastHandle, toastStack } from './toastStack';
import { countActs, currentPage, onPageLeft, type Page, standingPage } from './usePage';

interface Complaint {
  notice: ToastHandle;
  page: Page | undefined;
  shownAt: number;
  shownAfter: number;
}

interface ComplaintOptions extends ToastOptions {
  /** A warning passes by itself. */
  tone?: 'error' | 'warning';
}

/** Tells that the deed failed: in the given words, else in those of the failure, else in the deed's own. */
export type Complain = (reason?: unknown, options?: ComplaintOptions) => void;

/** A notice that vanished sooner would not have been read. */
const READING_MS = 1000;

const complaints = new Map<string, Complaint>();

/**
 * Call it when the user sets out to do something, and the answer when that fails. A deed is known by the text that says
 * it failed, and by `about` where several of a kind are told apart. Its notice stays until the user closes it, tries
 * again or leaves the page, unless a `duration` says how long: it may hold the only way to something.
 */
export function beginDeed(failedText: TextKey, about = ''): Complain {
  const deed = `${failedText} ${about}`;
  const page = currentPage();
  withdraw(deed);
  return (reason, { tone = 'error', ...options } = {}) => {
    withdraw(deed);
    const text = extractErrorMsg(typeof reason === 'string' ? { msg: reason } : reason) || t(failedText);
    const notice = toastStack.show(tone, text, options);
    if (options.duration !== undefined) return;
    // A deed that has outlived its page, as that of a question does, belongs to the one beneath.
    complaints.set(deed, { notice, page: standingPage(page), shownAt: Date.now(), shownAfter: countActs() });
  };
}

/** Answers whether the deed went through, and tells the user when it didn't. */
export async function succeeds(deed: Promise<unknown>, failedText: TextKey, about?: string): Promise<boolean> {
  const complain = beginDeed(failedText, about);
  try {
    await deed;
    return true;
  } catch (failure) {
    complain(failure);
    return false;
  }
}

function withdraw(deed: string): void {
  complaints.get(deed)?.notice.close();
  complaints.delete(deed);
}

onPageLeft((left) => {
  for (const [deed, complaint] of complaints) {
    if (complaint.page !== left) continue;
    // A dialog may close by itself when its deed has failed.
    const isUnread = countActs() === complaint.shownAfter && Date.now() - complaint.shownAt < READING_MS;
    if (isUnread) complaint.page = standingPage(left);
    else withdraw(deed);
  }
});
