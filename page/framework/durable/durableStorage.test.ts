/*
 * Plays through page starts, kills and database failures to check that the IndexedDB copies bring
 * back what web storage lost and never put an older text over a newer one. A page start is a fresh
 * import of the module followed by its recovery, and a kill overwrites web storage while the fake
 * database stays as it was. Each test gets its own database, so within a test the order of writes,
 * kills and starts decides what is found.
 */
import { IDBFactory, IDBObjectStore } from 'fake-indexeddb';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

/** Whether the program was started anew, or another of its pages lives. */
let isAlone = true;

beforeEach(() => {
  vi.stubGlobal('indexedDB', new IDBFactory());
  // The exclusive request of the recovery passes ifAvailable and gets no lock while another page
  // lives, so nothing is copied back. The shared request is granted either way, and recovery needs
  // that to finish.
  const request = async (_name: string, { ifAvailable }: LockOptions, work: (lock?: object) => unknown) =>
    work(!ifAvailable || isAlone ? {} : undefined);
  vi.stubGlobal('navigator', { locks: { request } });
});

afterEach(() => {
  localStorage.clear();
  sessionStorage.clear();
  vi.unstubAllGlobals();
});

async function startPage() {
  // Drops the module's database, recovery promise and unstored values. Without this the next
  // import would return the same instance, and recoverStorages would hand back the recovery that
  // is already settled.
  vi.resetModules();
  const storages = await import('./durableStorage');
  await storages.recoverStorages();
  return storages;
}

function abort(reason: string): never {
  throw new DOMException(reason, reason);
}

/** As much as the browser had written to the disk. */
function kill(local: Record<string, string>): void {
  localStorage.clear();
  sessionStorage.clear();
  Object.assign(localStorage, local);
}

const held = () => [{ ...localStorage }, { ...sessionStorage }];

test('the first page after a killed program has all that was stored, and nothing that was removed', async () => {
  const { durableLocalStorage, durableSessionStorage } = await startPage();
  for (const text of ['half', 'half a thought']) durableLocalStorage.setItem('draft', text);
  durableLocalStorage.setItem('sent', 'x');
  durableLocalStorage.removeItem('sent');
  durableSessionStorage.setItem('mail', 'Dear');
  // The disk is behind in two ways: it has the first draft only, and still the removed key. The
  // theme was never copied, so it shows that recovery leaves unknown keys alone.
  kill({ draft: 'half', sent: 'x', theme: 'dark' });
  await startPage();
  expect(held()).toEqual([{ draft: 'half a thought', theme: 'dark' }, { mail: 'Dear' }]);

  // Written past the durable storage, so the copy still says 'Dear'. A session value that is
  // present wins over its copy, as after a reload.
  sessionStorage.mail = 'Dear Bo';
  await startPage();
  expect(sessionStorage.mail).toBe('Dear Bo');
  durableSessionStorage.setItem('other', 'x');
  await durableSessionStorage.eraseCopies((key) => key === 'mail');
  kill({});
  isAlone = false;
  await startPage();
  expect(held()).toEqual([{}, {}]);
  isAlone = true;
  await startPage();
  expect(held()).toEqual([{ draft: 'half a thought' }, { other: 'x' }]);
});

// The failures are functions because the table is built before beforeEach puts in the database
// that the spy has to sit on.
test.each([
  ['full', () => vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => abort('QuotaExceededError'))],
  ['missing for once', () => vi.spyOn(indexedDB, 'open').mockImplementation(() => abort('UnknownError'))],
])('an old copy never replaces a newer text, although the database was %s', async (_, breakDown) => {
  (await startPage()).durableLocalStorage.setItem('draft', 'old');
  const broken = breakDown();
  const { durableLocalStorage } = await startPage();
  // The copy fails and the marker for outdated copies is set instead, so the next start clears the
  // local copies, 'old' among them, before it reads any.
  durableLocalStorage.setItem('draft', 'new');
  broken.mockRestore();
  await startPage();
  expect(held()).toEqual([{ draft: 'new' }, {}]);
});

test('nor a text that was written while the database took too long, which still brings back what nobody had looked for', async () => {
  const { durableLocalStorage, durableSessionStorage } = await startPage();
  durableLocalStorage.setItem('draft', 'old');
  for (const key of ['mail', 'request']) durableSessionStorage.setItem(key, 'Dear');
  kill({ draft: 'old' });
  const patience = new AbortController();
  const timeout = vi.spyOn(AbortSignal, 'timeout').mockReturnValue(patience.signal);
  const locking = vi.spyOn(navigator.locks, 'request').mockImplementationOnce(async (_name, _options, work) => {
    // Time runs out just before the copying starts, so the page goes on while its recovery still
    // works behind it.
    patience.abort();
    return work({} as Lock);
  });
  const late = await startPage();
  late.durableLocalStorage.setItem('draft', 'new');
  late.durableSessionStorage.getItem('request');
  // The second request is the shared lock, which is asked for only after the copying has ended.
  await vi.waitFor(() => expect(locking).toHaveBeenCalledTimes(2));
  expect({ ...sessionStorage }).toEqual({ mail: 'Dear' });
  timeout.mockRestore();
  await startPage();
  expect(held()).toEqual([{ draft: 'new' }, { mail: 'Dear', request: 'Dear' }]);
});

test('what a full storage does not take is there until the page ends, or another window writes it', async () => {
  const { durableLocalStorage } = await startPage();
  durableLocalStorage.setItem('draft', 'half');
  // Imported after the page start, so that it is the same instance the durable storage writes to.
  const { safeLocalStorage } = await import('../session/safeStorage');
  const full = vi.spyOn(safeLocalStorage, 'setItem').mockReturnValue(false);
  for (const key of ['draft', 'reply', 'sent']) {
    expect(durableLocalStorage.setItem(key, 'half a thought')).toBe(false);
  }
  durableLocalStorage.removeItem('sent');
  const read = () => durableLocalStorage.keys().map((key) => [key, durableLocalStorage.getItem(key)]);
  expect(read()).toEqual(['draft', 'reply'].map((key) => [key, 'half a thought']));

  full.mockRestore();
  durableLocalStorage.setItem('reply', 'done');
  localStorage.draft = 'newer';
  // A browser sends this event only to the other windows, so the test has to send it itself.
  window.dispatchEvent(new StorageEvent('storage', { key: 'draft' }));
  expect(read()).toEqual([
    ['draft', 'newer'],
    ['reply', 'done'],
  ]);
});
