// An ordinary browser writes web storage to the disk when it sees fit, often a minute late, and loses the rest when it
// is killed. What must not be lost therefore also lies in a database, which is written at once, and the next start reads
// it there.
import { type SafeStorage, safeLocalStorage, safeSessionStorage } from '../session/safeStorage';
import { answerOf, endOf } from './indexedDb';

const LOCK = 'zuno.durable';
/**
 * A database that hangs must not keep the window shut, but one on a computer that is just starting may take seconds. What
 * windows share, and what was looked for meanwhile, then waits for the next start.
 */
const PATIENCE_MS = 10_000;
/** Lies beside values that the copies lack, and so is lost only together with them. */
const BEHIND_KEY = 'zuno.durable.behind';

const STORAGES = { local: safeLocalStorage, session: safeSessionStorage };
type Name = keyof typeof STORAGES;
const NAMES: readonly Name[] = ['local', 'session'];

interface DurableStorage extends SafeStorage {
  /** Also of what windows had that are closed by now. */
  eraseCopies(isMeant: (key: string) => boolean): Promise<void>;
}

let database: IDBDatabase | undefined;
let recovery: Promise<unknown> | undefined;
/** The keys that were looked for before the database was there. */
const sought = new Set<string>();

/** Shared by all windows. */
export const durableLocalStorage = createDurableStorage('local');

/** The window's own. The first window after a restart takes over what the last ones had. */
export const durableSessionStorage = createDurableStorage('session');

/** Until this has settled, the storages may lack what was written last before the program was killed. */
export function recoverStorages(): Promise<unknown> {
  if (globalThis.navigator?.locks && globalThis.indexedDB) recovery ??= recoverInTime();
  return recovery ?? Promise.resolve();
}

function recoverInTime(): Promise<unknown> {
  const patience = AbortSignal.timeout(PATIENCE_MS);
  return Promise.race([recover(patience), new Promise((resolve) => patience.addEventListener('abort', resolve))]);
}

function createDurableStorage(name: Name): DurableStorage {
  const storage = STORAGES[name];
  /** What a full storage didn't take, until the page ends or another window writes there. */
  const unstored = new Map<string, string>();
  globalThis.addEventListener?.('storage', ({ key }) => unstored.delete(String(key)));
  return {
    getItem(key) {
      if (!database) sought.add(key);
      return unstored.get(key) ?? storage.getItem(key);
    },
    setItem(key, value) {
      void copy(name, key, value);
      const isStored = storage.setItem(key, value);
      if (isStored) unstored.delete(key);
      else unstored.set(key, value);
      return isStored;
    },
    removeItem(key) {
      // The removal has to be known as well, or the value would come back.
      void copy(name, key, null);
      unstored.delete(key);
      storage.removeItem(key);
    },
    keys: () => [...new Set([...storage.keys(), ...unstored.keys()])],
    eraseCopies: (isMeant) =>
      write(name, (copies) => {
        const reading = copies.getAllKeys();
        reading.onsuccess = () => {
          for (const key of reading.result) if (isMeant(String(key))) copies.delete(key);
        };
      }),
  };
}

function copy(name: Name, key: string, value: string | null): Promise<void> {
  return write(name, (copies) => {
    copies.put(value, key);
    // Left to itself, it would be given up with a page that ends now.
    copies.transaction.commit();
  });
}

async function write(name: Name, change: (copies: IDBObjectStore) => void): Promise<void> {
  try {
    const transaction = database?.transaction(name, 'readwrite');
    if (transaction) {
      change(transaction.objectStore(name));
      await endOf(transaction);
    } else if (recovery) {
      safeLocalStorage.setItem(BEHIND_KEY, '1');
    }
  } catch (error) {
    console.warn('[storage] a copy could not be written', error);
    safeLocalStorage.setItem(BEHIND_KEY, '1');
  }
}

async function recover(patience: AbortSignal): Promise<void> {
  try {
    const opened = await open();
    const { locks } = navigator;
    // While another page lives, the browser hasn't died, and its storages say the latest.
    await locks.request(LOCK, { ifAvailable: true }, (lock) => lock && copyBack(opened, patience));
    await new Promise<void>((resolve) => {
      const holdForLife = () => new Promise<never>(() => resolve());
      void locks.request(LOCK, { mode: 'shared' }, holdForLife);
    });
    database = opened;
  } catch (error) {
    console.warn('[storage] no copies are kept', error);
  }
}

function open(): Promise<IDBDatabase> {
  const opening = indexedDB.open('zuno-durable');
  opening.onupgradeneeded = () => {
    for (const name of NAMES) opening.result.createObjectStore(name);
  };
  return answerOf(opening);
}

async function copyBack(opened: IDBDatabase, patience: AbortSignal): Promise<void> {
  const transaction = opened.transaction(NAMES, 'readwrite');
  // An old text must not take the place of a newer one.
  if (safeLocalStorage.getItem(BEHIND_KEY) !== null) transaction.objectStore('local').clear();
  for (const name of NAMES) {
    const reading = transaction.objectStore(name).openCursor();
    reading.onsuccess = () => {
      if (!reading.result) return;
      // Whoever has waited too long may be writing already, or would remove unseen what comes back behind them.
      const isTooLate = patience.aborted && (name === 'local' || sought.has(String(reading.result.key)));
      if (!isTooLate) restore(name, reading.result);
      reading.result.continue();
    };
  }
  await endOf(transaction);
  if (!patience.aborted) safeLocalStorage.removeItem(BEHIND_KEY);
}

function restore(name: Name, copied: IDBCursorWithValue): void {
  const key = String(copied.key);
  const storage = STORAGES[name];
  const isGone = storage.getItem(key) === null;
  // A window that was only reloaded still has its own.
  if (name === 'session' && !isGone) return;
  if (copied.value !== null) storage.setItem(key, copied.value);
  else if (isGone) copied.delete();
  else storage.removeItem(key);
}
