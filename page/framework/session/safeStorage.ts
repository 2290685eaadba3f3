/** A web storage that never throws. Blocked or full storage reads as empty and takes nothing. */
export interface SafeStorage {
  getItem(key: string): string | null;
  /** Answers whether the value was stored. */
  setItem(key: string, value: string): boolean;
  removeItem(key: string): void;
  /** A copy in the storage's own order, so that it is safe to remove keys while walking it. */
  keys(): string[];
}

/** The storage is opened anew for each operation, because merely reading `localStorage` can throw. */
function createSafeStorage(open: () => Storage): SafeStorage {
  function attempt<T>(fallback: T, operation: (storage: Storage) => T): T {
    try {
      return operation(open());
    } catch {
      return fallback;
    }
  }

  return {
    getItem: (key) => attempt(null, (storage) => storage.getItem(key)),
    setItem: (key, value) =>
      attempt(false, (storage) => {
        storage.setItem(key, value);
        return true;
      }),
    removeItem: (key) => attempt(undefined, (storage) => storage.removeItem(key)),
    keys: () =>
      attempt([], (storage) =>
        Array.from({ length: storage.length }, (_, index) => storage.key(index)).filter((key) => key !== null),
      ),
  };
}

/** Undefined when nothing is stored, or nothing that can be read. Whoever asks checks what it is. */
export function readStoredJson(storage: SafeStorage, key: string): unknown {
  const stored = storage.getItem(key);
  // Mostly nothing is, and each failure to parse would cost more than all else here.
  if (stored === null) return undefined;
  try {
    return JSON.parse(stored);
  } catch {
    return undefined;
  }
}

/** Shared by all windows and users of the computer. `ownership.ts` says what may lie here, and under which key. */
export const safeLocalStorage = createSafeStorage(() => localStorage);

/** This window's own; it survives a reload. What lies here goes with the session, but for what `ownership.ts` names. */
export const safeSessionStorage = createSafeStorage(() => sessionStorage);
