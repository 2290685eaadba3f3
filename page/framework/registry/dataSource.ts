import { type Contacts, ContactsStatus } from './contacts';
import { ListenerList } from './listenerList';
import type { ChannelDataSource, CommonDataSource } from './slots';

/** The contacts cache, and the place where the data-source module installs its two sources. */
export class DataSource {
  /** Oldest sync first. */
  contactsList: Contacts[] = [];

  #common: CommonDataSource | undefined;
  #channel: ChannelDataSource | undefined;
  readonly #listeners = new ListenerList();
  /** A space's member list says nothing about blacklisting, so what is known of it is kept beside the list. */
  readonly #blacklisted = new Set<string>();
  #inSpace = false;
  #generation = 0;
  #syncs = 0;
  #newestAnswer = 0;

  get commonDataSource(): CommonDataSource {
    return installed(this.#common, 'commonDataSource');
  }

  set commonDataSource(source: CommonDataSource) {
    this.#common = source;
  }

  get channelDataSource(): ChannelDataSource {
    return installed(this.#channel, 'channelDataSource');
  }

  set channelDataSource(source: ChannelDataSource) {
    this.#channel = source;
  }

  contactsMaxSyncVersion(): string {
    return this.contactsList.at(-1)?.version ?? '';
  }

  async contactsSync(): Promise<void> {
    const generation = this.#generation;
    const sync = ++this.#syncs;
    const changed = await this.commonDataSource.contactsSync(this.contactsMaxSyncVersion());
    const isOvertaken = this.#inSpace && sync < this.#newestAnswer;
    if (generation !== this.#generation || isOvertaken || changed.length === 0) return;
    this.#newestAnswer = sync;

    for (const { uid, status } of changed) {
      if (status === ContactsStatus.Blacklist) this.#blacklisted.add(uid);
      else if (!this.#inSpace) this.#blacklisted.delete(uid);
    }
    const changedUids = new Set(changed.map(({ uid }) => uid));
    // Of a space everybody is answered, and whoever is missing has left it.
    this.contactsList = [
      ...this.contactsList.filter(({ uid }) => !this.#inSpace && !changedUids.has(uid)),
      ...changed.map((each) =>
        this.#blacklisted.has(each.uid) ? { ...each, status: ContactsStatus.Blacklist } : each,
      ),
    ];
    this.notifyContactsChange();
  }

  /** Tell this when the service has changed the blacklist; the next `contactsSync` shows it, also in a space. */
  setBlacklisted(uid: string, blacklisted: boolean): void {
    if (blacklisted) this.#blacklisted.add(uid);
    else this.#blacklisted.delete(uid);
    // A sync that brings nobody tells nobody, as in a space that has no other member.
    this.notifyContactsChange();
  }

  /** Empties the cache, whose contacts belong to the space before, and drops the answers still on their way. */
  enterSpace(spaceId: string): void {
    this.#inSpace = spaceId !== '';
    this.#generation++;
    if (this.contactsList.length === 0) return;
    this.contactsList = [];
    this.notifyContactsChange();
  }

  /** Forgets all that belongs to the user who logs out. */
  clearContacts(): void {
    this.#blacklisted.clear();
    this.enterSpace('');
  }

  addContactsChangeListener(listener: () => void): () => void {
    return this.#listeners.add(listener);
  }

  removeContactsChangeListener(listener: () => void): void {
    this.#listeners.remove(listener);
  }

  notifyContactsChange(): void {
    this.#listeners.call();
  }
}

function installed<Source>(source: Source | undefined, name: string): Source {
  if (!source) throw new Error(`${name} is not installed: register the data-source module first`);
  return source;
}
