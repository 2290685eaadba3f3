import { LARGE_FILE_BYTES } from '@/imClient/outbox';
import { untilAnswered } from './untilAnswered';
import type { Upload, UploadScope } from './upload';

/**
 * A browser opens six connections to a host, for all its windows together, and whatever else the user does needs some
 * of them. The first turn is for small files only, so that no photo waits for the end of a video.
 */
const TURNS = ['small', '1', '2', '3'].map((name) => `zuno.upload:${name}`);
const LARGE_TURNS = TURNS.slice(1);

export const LARGE_AT_ONCE = LARGE_TURNS.length;

/** Stands in for the browser's locks, which only a securely served page has. */
const pageLocks = {
  ends: new Map<string, Promise<void>>(),
  request(name: string, _: LockOptions, work: () => Promise<void>): Promise<void> {
    const end = (this.ends.get(name) ?? Promise.resolve()).then(work);
    this.ends.set(name, end);
    return end;
  },
};

/**
 * Sends a file or a part of it, first come, first served. `send` also asks for whatever would run out in a wait. The turn
 * is kept until there is an answer, so that only the uploads under way meet a lost line, and the others wait.
 */
export function sendInTurn<Result>(
  upload: Upload,
  scope: UploadScope,
  send: () => Promise<Result>,
  tries?: number,
): Promise<Result> {
  const locks = globalThis.navigator?.locks ?? pageLocks;
  const begun = new AbortController();
  return new Promise((resolve) => {
    const begin = async () => {
      if (begun.signal.aborted) return;
      begun.abort();
      const sent = untilAnswered(upload, scope, send, tries);
      resolve(sent);
      await sent.catch(() => {});
    };
    for (const turn of upload.file.size > LARGE_FILE_BYTES ? LARGE_TURNS : TURNS) {
      // It fails for the turns that aren't needed any more, and where the browser forbids all storage.
      locks.request(turn, { signal: begun.signal }, begin).catch(begin);
    }
  });
}
