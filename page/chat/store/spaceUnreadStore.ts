import type { SpaceMembership } from '@/imClient/config';
import { Listeners, type Unsubscribe } from '@/imClient/listeners';
import { RecentKeys } from '@/imClient/recentKeys';

/** By space id. Only counts above 0 are present. */
type SpaceCounts = Readonly<Record<string, number>>;

export interface SpaceUnreadSnapshot {
  readonly totalBySpace: SpaceCounts;
  /** What has arrived since the user last looked at the space switcher. Never more than the total. */
  readonly newBySpace: SpaceCounts;
  readonly revision: number;
}

const NO_COUNTS: SpaceCounts = Object.freeze({});

/**
 * The unread counts of all spaces. They follow the last sync, corrected by what happened here since that sync began:
 * the authority revision tells which came first.
 */
export class SpaceUnreadStore {
  readonly #messageIdCapacity: number;
  readonly #listeners = new Listeners<[]>();
  readonly #lastLocalMutationBySpace = new Map<string, number>();
  readonly #groupSpaceByChannelId = new Map<string, string>();
  #snapshot: SpaceUnreadSnapshot = { totalBySpace: NO_COUNTS, newBySpace: NO_COUNTS, revision: 0 };
  #seenMessages: RecentKeys;
  #authorityRevision = 0;
  #resetRevision = 0;

  constructor(messageIdCapacity = 512) {
    this.#messageIdCapacity = messageIdCapacity;
    this.#seenMessages = new RecentKeys(messageIdCapacity);
  }

  readonly getSnapshot = (): SpaceUnreadSnapshot => this.#snapshot;

  readonly subscribe = (listener: () => void): Unsubscribe => this.#listeners.add(listener);

  /** Note it before a sync, and hand it to `replaceTotals` with that sync's counts. */
  getAuthorityRevision(): number {
    return this.#authorityRevision;
  }

  /** The space through which the user sees the group. */
  getGroupSpaceId(groupNo: string): string | undefined {
    return this.#groupSpaceByChannelId.get(groupNo);
  }

  replaceMemberships(memberships: readonly SpaceMembership[]): void {
    this.#groupSpaceByChannelId.clear();
    for (const { channel_id, space_id, my_source_space_id } of memberships) {
      const spaceId = my_source_space_id || space_id;
      if (channel_id && spaceId) this.#groupSpaceByChannelId.set(channel_id, spaceId);
    }
  }

  /** False for the counts of a sync that began before the last reset. */
  replaceTotals(counts: Readonly<Record<string, unknown>> | undefined, revision?: number): boolean {
    if (revision !== undefined && revision < this.#resetRevision) return false;
    const totals = { ...normalizeCounts(counts) };
    if (revision !== undefined) {
      for (const [spaceId, changedAt] of this.#lastLocalMutationBySpace) {
        if (changedAt <= revision) this.#lastLocalMutationBySpace.delete(spaceId);
        else totals[spaceId] = Math.max(totals[spaceId] ?? 0, this.#snapshot.totalBySpace[spaceId] ?? 0);
      }
    }
    this.#publish(totals, this.#snapshot.newBySpace);
    return true;
  }

  setTotal(spaceId: string, count: number): void {
    const total = wholeCount(count);
    const { totalBySpace, newBySpace } = this.#snapshot;
    if (!spaceId || !Number.isFinite(total) || total === (totalBySpace[spaceId] ?? 0)) return;
    this.#noteLocalChange(spaceId);
    this.#publish({ ...totalBySpace, [spaceId]: total }, newBySpace);
  }

  /** Answers whether the message was counted, which each is only once. */
  recordIncoming(spaceId: string, messageKey: string): boolean {
    if (!spaceId || !messageKey || !this.#seenMessages.add(messageKey)) return false;
    const oneMore = (counts: SpaceCounts) => ({ ...counts, [spaceId]: (counts[spaceId] ?? 0) + 1 });
    this.#noteLocalChange(spaceId);
    this.#publish(oneMore(this.#snapshot.totalBySpace), oneMore(this.#snapshot.newBySpace));
    return true;
  }

  /** The user has looked at that space, or at the list of all. */
  clearNewUnreads(spaceId?: string): void {
    const { totalBySpace, newBySpace } = this.#snapshot;
    this.#publish(totalBySpace, spaceId ? { ...newBySpace, [spaceId]: 0 } : NO_COUNTS);
  }

  /** Forgets everything, for a new session. */
  reset(): void {
    this.#resetRevision = ++this.#authorityRevision;
    this.#lastLocalMutationBySpace.clear();
    this.#groupSpaceByChannelId.clear();
    this.#seenMessages = new RecentKeys(this.#messageIdCapacity);
    if (this.#snapshot.revision > 0) this.#announce(NO_COUNTS, NO_COUNTS);
  }

  #noteLocalChange(spaceId: string): void {
    this.#lastLocalMutationBySpace.set(spaceId, ++this.#authorityRevision);
  }

  #publish(totals: SpaceCounts, news: SpaceCounts): void {
    const totalBySpace = normalizeCounts(totals);
    const capped = Object.entries(news).map(([id, count]) => [id, Math.min(count, totalBySpace[id] ?? 0)]);
    const newBySpace = normalizeCounts(Object.fromEntries(capped));
    const held = this.#snapshot;
    if (sameCounts(totalBySpace, held.totalBySpace) && sameCounts(newBySpace, held.newBySpace)) return;
    this.#announce(totalBySpace, newBySpace);
  }

  #announce(totalBySpace: SpaceCounts, newBySpace: SpaceCounts): void {
    this.#snapshot = { totalBySpace, newBySpace, revision: this.#snapshot.revision + 1 };
    this.#listeners.emit();
  }
}

function wholeCount(value: unknown): number {
  return Math.max(0, Math.floor(Number(value)));
}

function normalizeCounts(counts: Readonly<Record<string, unknown>> | undefined): SpaceCounts {
  const entries = Object.entries(counts ?? {})
    .map(([spaceId, value]) => [spaceId, wholeCount(value)] as const)
    .filter(([spaceId, count]) => spaceId && Number.isFinite(count) && count > 0);
  return Object.freeze(Object.fromEntries(entries));
}

function sameCounts(a: SpaceCounts, b: SpaceCounts): boolean {
  const spaceIds = Object.keys(a);
  return spaceIds.length === Object.keys(b).length && spaceIds.every((spaceId) => a[spaceId] === b[spaceId]);
}

export const spaceUnreadStore = new SpaceUnreadStore();
