// Files that would be lost with a page whose session has ended. They come back to the next composer of their chat.
import type { ChatComposerContext } from '../contracts';

/** Each file with the key of its chat. */
type Source = () => readonly (readonly [file: File, channelKey: string])[];

const STORE = 'files';

const sources = new Set<Source>();
/** The chats that have some. Only a page that ends stores any, so one look serves all that opens here. */
let chatsWithFiles: Promise<Set<string>> | undefined;

/** Answers how to stop. */
export function watchFiles(source: Source): () => void {
  sources.add(source);
  return () => sources.delete(source);
}

/** Settles when the page may leave. A file that can't be stored costs no other. */
export async function keepWatchedFiles(): Promise<void> {
  // A file that is just being handed over to its upload is named twice.
  const files = new Map([...sources].flatMap((source) => source()));
  const now = Date.now();
  const writes = [...files].map(([file, channelKey], index) =>
    inStore((store) => store.put(file, [channelKey, now + index])),
  );
  await Promise.allSettled(writes);
  chatsWithFiles = undefined;
}

export async function restoreKeptFiles(channelKey: string, composer: ChatComposerContext): Promise<void> {
  chatsWithFiles ??= inStore((store) => store.getAllKeys()).then((keys) => new Set(keys.map(chatOf)));
  if (!(await chatsWithFiles).has(channelKey)) return;
  const ofChat = IDBKeyRange.bound([channelKey, 0], [channelKey, Number.POSITIVE_INFINITY]);
  const files: File[] = await inStore((store) => store.getAll(ofChat));
  if (files.length === 0 || !composer.isLive) return;
  await composer.addAttachment(files);
  await inStore((store) => store.delete(ofChat));
}

/** Those of everybody, or of everybody but the user who has signed in. */
export async function eraseKeptFiles(exceptUid?: string): Promise<void> {
  const keys = await inStore((store) => store.getAllKeys());
  const erased = keys.filter((key) => !exceptUid || !chatOf(key).startsWith(`${exceptUid}/`));
  await Promise.all(erased.map((key) => inStore((store) => store.delete(key))));
}

const chatOf = (key: IDBValidKey) => String(Array.isArray(key) ? key[0] : key);

/** Resolves once the transaction is on the disk. */
async function inStore<Result>(work: (store: IDBObjectStore) => IDBRequest<Result>): Promise<Result> {
  const opening = indexedDB.open('zuno-kept-files');
  opening.onupgradeneeded = () => opening.result.createObjectStore(STORE);
  await new Promise((resolve, reject) => {
    opening.onsuccess = resolve;
    opening.onerror = () => reject(opening.error);
  });
  const transaction = opening.result.transaction(STORE, 'readwrite');
  const request = work(transaction.objectStore(STORE));
  await new Promise((resolve, reject) => {
    transaction.oncomplete = resolve;
    transaction.onabort = () => reject(transaction.error);
  });
  opening.result.close();
  return request.result;
}
