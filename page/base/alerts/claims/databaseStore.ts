import { answerOf, endOf } from '@/framework/durable/indexedDb';
import { type AlertClaimRecord, type ClaimStoreOptions, type Decision, RecordClaimStore } from './claimRules';

export const DATABASE_NAME = 'zuno-message-attention';
const DATABASE_VERSION = 1;
const CLAIM_STORE = 'alert-claims';
const EXPIRES_INDEX = 'expires-at';

/**
 * Holds for all windows: the database runs their transactions one after another. A transaction ends as soon as it is
 * left waiting, so nothing but its own requests is awaited inside one.
 */
export class IndexedDbAlertClaimStore extends RecordClaimStore {
  readonly #factory: IDBFactory;
  #database?: Promise<IDBDatabase>;
  /** So many records may come before the next count. */
  #uncounted = 0;

  constructor(factory: IDBFactory, options?: ClaimStoreOptions) {
    super(options);
    this.#factory = factory;
  }

  protected async transact<Result>(key: string, now: number, decide: Decision<Result>): Promise<Result> {
    this.#database ??= open(this.#factory);
    const transaction = (await this.#database).transaction(CLAIM_STORE, 'readwrite');
    const [body, end] = await Promise.allSettled([
      this.#update(transaction.objectStore(CLAIM_STORE), key, now, decide),
      endOf(transaction),
    ]);
    if (body.status === 'rejected') throw body.reason;
    if (end.status === 'rejected') throw end.reason;
    return body.value;
  }

  async #update<Result>(claims: IDBObjectStore, key: string, now: number, decide: Decision<Result>): Promise<Result> {
    const held = await answerOf<AlertClaimRecord | undefined>(claims.get(key));
    const { result, write } = decide(held);
    if (write) claims.put(write);
    // Counting walks the whole store, so it waits until a good part of the room may be gone.
    if (write && !held && --this.#uncounted < 0) await this.#makeRoom(claims, key, now);
    return result;
  }

  async #makeRoom(claims: IDBObjectStore, keptKey: string, now: number): Promise<void> {
    const byExpiry = claims.index(EXPIRES_INDEX);
    for (const key of await answerOf(byExpiry.getAllKeys(IDBKeyRange.upperBound(now)))) claims.delete(key);

    let surplus = (await answerOf(claims.count())) - this.maxRecords;
    // Other windows use the same room.
    this.#uncounted = Math.max(0, Math.floor(-surplus / 10));
    // A record without an expiry time is missing from the index, and goes by its key.
    for (const order of [byExpiry, claims]) {
      if (surplus <= 0) return;
      const first = await answerOf(order.getAllKeys(undefined, surplus + 1));
      const dropped = first.filter((key) => key !== keptKey).slice(0, surplus);
      for (const key of dropped) claims.delete(key);
      surplus -= dropped.length;
    }
  }
}

async function open(factory: IDBFactory): Promise<IDBDatabase> {
  const request = factory.open(DATABASE_NAME, DATABASE_VERSION);
  request.onupgradeneeded = () =>
    request.result.createObjectStore(CLAIM_STORE, { keyPath: 'key' }).createIndex(EXPIRES_INDEX, 'expiresAt');
  const database = await answerOf(request);
  // An open connection would hold up a newer version of the client in another window.
  database.onversionchange = () => database.close();
  return database;
}
