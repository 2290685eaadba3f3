/*
 * Makes per-user collections that share one set of rules for order, duplicates, quota and
 * ownership. Each call to `collection` opens its own table, and the entries of all users lie in it
 * together, so every operation narrows them down by `uid`.
 */
import type { Service } from '../service';
import { table } from '../store/table';
import { notFound, Refusal } from './Refusal';
import { randomId } from './secrets';
import { isoTime } from './time';

interface Entry<Item> {
  id: string;
  uid: string;
  /** What makes two entries the same: collecting a thing again gives the first entry. */
  identity: string;
  createdAt: string;
  item: Item;
}

/** Things that each user collects for themselves, up to a quota. */
function collection<Item>(name: string, quota: number) {
  // `name` also becomes part of the refusal code, as in `err.server.sticker.quota_exceeded`.
  const entries = table<Entry<Item>>(`${name}s`);
  const list = (service: Service, uid: string) =>
    [...entries(service).values()].filter((entry) => entry.uid === uid).reverse();

  return {
    /** Newest first. */
    list,
    add(service: Service, uid: string, identity: string, item: Item): Entry<Item> {
      const own = list(service, uid);
      // Comes before the quota check, so adding a thing again succeeds even when the collection is
      // full.
      const existing = own.find((entry) => entry.identity === identity);
      if (existing) return existing;
      if (own.length >= quota) {
        throw new Refusal(400, `err.server.${name}.quota_exceeded`, '数量已达上限', 'Your collection is full.');
      }
      const entry = { id: randomId(), uid, identity, createdAt: isoTime(), item };
      entries(service).set(entry.id, entry);
      return entry;
    },
    remove(service: Service, uid: string, id: string): void {
      // An unknown id and an entry of another user get the same refusal.
      if (entries(service).get(id)?.uid !== uid) throw notFound('entry');
      entries(service).delete(id);
    },
  };
}

interface Favorite {
  type: number;
  unique_key: string;
  author_uid: string;
  author_name: string;
  payload: Record<string, unknown>;
}

interface Sticker {
  path: string;
  format: string;
  placeholder: string;
}

export const favorites = collection<Favorite>('favorite', 10_000);
export const stickers = collection<Sticker>('sticker', 100);
