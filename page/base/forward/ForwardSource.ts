import { getCurrentImConversationsDirectly } from '@/chat/store/currentImConversations';
import { ZERuv } from '@/framework/app/ZERuv';
import type { SidebarItem } from '@/im/sidebar/sidebarRecords';
import { SidebarService } from '@/im/sidebar/sidebarServices';
import { listOf } from '@/im/sources/sourceRecords';
import { isRecent } from '@/imClient/clock';
import { isPersonTarget } from './forwardItems';
import { canCacheForwardSources, readForwardScope } from './forwardScope';

const FORWARD_SOURCE_TTL_MS = 30_000;

interface Entry<Row> {
  scope: string;
  /** Those that there were when it was begun. A list from before a new one would lack it. */
  groups: string;
  loaded?: { rows: readonly Row[]; at: number };
  pending?: Promise<readonly Row[]>;
}

/** A list that all pickers of the window share for a short while, for one scope at a time. */
export class ForwardSource<Row> {
  readonly #fetch: () => Promise<readonly Row[]>;
  #entry?: Entry<Row>;

  constructor(fetch: () => Promise<readonly Row[]>) {
    this.#fetch = fetch;
  }

  get fresh(): readonly Row[] | undefined {
    const { loaded } = this.#currentEntry();
    return loaded && isRecent(loaded.at, FORWARD_SOURCE_TTL_MS) ? loaded.rows : undefined;
  }

  /** Asks anew, unless a request is under way. Fails when the scope has changed by the time of the answer. */
  load(): Promise<readonly Row[]> {
    const entry = this.#currentEntry();
    entry.pending ??= this.#fill(entry).finally(() => {
      entry.pending = undefined;
    });
    return entry.pending;
  }

  async #fill(entry: Entry<Row>): Promise<readonly Row[]> {
    const rows = await this.#fetch();
    if (entry.scope !== readForwardScope()) throw new Error('forward_scope_changed');
    entry.loaded = { rows, at: Date.now() };
    return rows;
  }

  #currentEntry(): Entry<Row> {
    const scope = readForwardScope();
    const groups = readGroups();
    const isCurrent = this.#entry?.scope === scope && this.#entry.groups === groups;
    if (!this.#entry || !isCurrent || !canCacheForwardSources()) this.#entry = { scope, groups };
    return this.#entry;
  }
}

/** The groups and threads that have a conversation, whatever their order. */
function readGroups(): string {
  const groups = getCurrentImConversationsDirectly().filter(({ channel }) => !isPersonTarget(channel));
  return groups
    .map(({ channel }) => channel.getChannelKey())
    .sort()
    .join();
}

async function loadSidebar(tab: 'follow' | 'recent'): Promise<SidebarItem[]> {
  const { deviceId } = ZERuv.shared;
  return deviceId ? listOf((await SidebarService.sync({ tab, device_uuid: deviceId })).items) : [];
}

export const forwardSources = {
  follow: new ForwardSource(() => loadSidebar('follow')),
  recent: new ForwardSource(() => loadSidebar('recent')),
  groups: new ForwardSource(() => ZERuv.dataSource.channelDataSource.groupSaveList()),
  people: new ForwardSource(() => ZERuv.dataSource.commonDataSource.searchFriends('')),
};

export type SourceName = keyof typeof forwardSources;

/** What one picker has of a source. Rows that it has shown stay through a failure. */
export class SourceReading<Row> {
  readonly #source: ForwardSource<Row>;
  readonly #onChange: () => void;
  rows: readonly Row[];
  status: 'loading' | 'loaded' | 'failed';

  constructor(source: ForwardSource<Row>, onChange: () => void) {
    this.#source = source;
    this.#onChange = onChange;
    const { fresh } = source;
    this.rows = fresh ?? [];
    this.status = fresh ? 'loaded' : 'loading';
  }

  async load(): Promise<void> {
    this.status = 'loading';
    try {
      this.rows = await this.#source.load();
      this.status = 'loaded';
    } catch {
      this.status = 'failed';
    }
    this.#onChange();
  }
}
