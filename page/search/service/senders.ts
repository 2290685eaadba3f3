import { ZERuv } from '@/framework/app/ZERuv';
import { type NamedRecord, namesOf } from '@/im/channels/channelName';
import type { SearchSender } from './searchRecords';

export const PAGE_SIZE_SENDERS = 50;

/** The people that a search has met, in its hits or among a filter's options. */
export class SenderCache {
  readonly #byUid = new Map<string, SearchSender>();

  readonly getSenders = (): SearchSender[] => [...this.#byUid.values()];

  readonly getSender = (uid: string): SearchSender => this.#byUid.get(uid) ?? { uid, name: uid };

  /** A newer record takes the place of the older one. */
  add(senders: readonly (SearchSender | undefined)[]): void {
    for (const sender of senders) if (sender?.uid) this.#byUid.set(sender.uid, sender);
  }
}

export function selfSender(): SearchSender {
  const uid = ZERuv.loginInfo.uid ?? '';
  return { uid, name: ZERuv.loginInfo.selfDisplayName() || uid, avatarUrl: ZERuv.shared.avatarUser(uid) || undefined };
}

/** Everybody matches a blank query. */
export function matchesSender(person: NamedRecord, query: string): boolean {
  return [person.uid, ...namesOf(person)].join('\n').toLowerCase().includes(query.trim().toLowerCase());
}
