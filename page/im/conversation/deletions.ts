import type { ImClient } from '@/imClient/ImClient';
import { Listeners } from '@/imClient/listeners';
import type { Message } from '@/imClient/records';

type Deletions = Listeners<[messages: readonly Message[], view: object]>;

const deletions = new WeakMap<ImClient, Deletions>();

/**
 * Tells every view of what the user has deleted in one of them: the chat may be open twice, or have been left and opened
 * again while the service was asked.
 */
export function deletionsIn(im: ImClient): Deletions {
  const known: Deletions = deletions.get(im) ?? new Listeners();
  deletions.set(im, known);
  return known;
}
