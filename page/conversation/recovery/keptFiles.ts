// Files that would be lost because nobody can be asked. They come back to the next composer of their chat.
import { answerOf, endOf } from '@/framework/durable/indexedDb';
import type { ChatComposerContext } from '../contracts';

const STORE = 'files';
const FORGOTTEN_AFTER_MS = 30 * 24 * 60 * 60 * 1000;

/** A file that is just being handed over to its upload is named by both. */
const kept = new WeakSet<File>();
let lastPlace = 0;
/** They are few, so one look serves all that opens until another one is stored. */
let look: Promise<unknown> | undefined;
/** The chats that have some, as far as they are known. */
let chatsWithFiles = new Set<string>();
let writing: Promise<unknown> = Promise.resolve();

/** Settles when the page may leave. A file that can't be stored costs no other. */
export async function keepFiles(channelKey: string, files: readonly File[]): Promise<void> {
  const writes = files
    .filter((file) => !kept.has(file))
    .map((file) => {
      kept.add(file);
      const place = Math.max(lastPlace + 1, Date.now());
      lastPlace = place;
      return inStore((store) => store.put(file, [channelKey, place]));
    });
  writing = Promise.allSettled([writing, ...writes]);
  look = undefined;
  await writing;
}

export function lookForKeptFiles(): Promise<unknown> {
  look ??= writing
    .then(() => inStore((store) => store.getAllKeys()))
    .then((keys) => {
      chatsWithFiles = new Set(keys.map(chatOf));
    });
  return look;
}

/** Only known after a look. */
export const hasKeptFiles = (uid: string) => [...chatsWithFiles].some((chat) => chat.startsWith(`${uid}/`));

export async function restoreKeptFiles(channelKey: string, composer: ChatComposerContext): Promise<void> {
  await lookForKeptFiles();
  if (!chatsWithFiles.has(channelKey)) return;
  const ofChat = IDBKeyRange.bound([channelKey, 0], [channelKey, Number.POSITIVE_INFINITY]);
  const files: File[] = await inStore((store) => store.getAll(ofChat));
  if (files.length === 0 || !composer.isLive) return;
  await composer.addAttachment(files);
  chatsWithFiles.delete(channelKey);
  await inStore((store) => store.delete(ofChat));
}

/** The user signs out. Others, whose session has expired, may still come back for theirs. */
export const eraseKeptFiles = (uid: string) => erase((key) => chatOf(key).startsWith(`${uid}/`));

/** Nobody has come back for them. */
export const eraseForgottenFiles = () => erase((key) => placeOf(key) < Date.now() - FORGOTTEN_AFTER_MS);

async function erase(isMeant: (key: IDBValidKey) => boolean): Promise<void> {
  const keys = await inStore((store) => store.getAllKeys());
  await Promise.all(keys.filter(isMeant).map((key) => inStore((store) => store.delete(key))));
}

const chatOf = (key: IDBValidKey) => String(Array.isArray(key) ? key[0] : key);
const placeOf = (key: IDBValidKey) => Number(Array.isArray(key) && key[1]);

/** Resolves once the transaction is on the disk. */
async function inStore<Result>(work: (store: IDBObjectStore) => IDBRequest<Result>): Promise<Result> {
  const opening = indexedDB.open('zuno-kept-files');
  opening.onupgradeneeded = () => opening.result.createObjectStore(STORE);
  const database = await answerOf(opening);
  const transaction = database.transaction(STORE, 'readwrite');
  const request = work(transaction.objectStore(STORE));
  await endOf(transaction);
  database.close();
  return request.result;
}
