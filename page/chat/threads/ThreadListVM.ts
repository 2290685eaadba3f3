import { ZERuv } from '@/framework/app/ZERuv';
import { addCurrentImChannelInfoListener, getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { extractErrorMsg } from '@/framework/rest/normalizeApiError';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { SidebarTargetType } from '@/im/sidebar/sidebarRecords';
import { SidebarService } from '@/im/sidebar/sidebarServices';
import type { ThreadRecord } from '@/im/sources/sourceRecords';
import { isJsonObject } from '@/imClient/frames';
import type { ChannelInfo } from '@/imClient/records';

const FIRST_PAGE = { page_index: 1, page_size: 100, status: 'all' };

export interface ListedThread extends ThreadRecord {
  is_followed: boolean;
}

/** A change to a row that the loaded list doesn't have yet. */
interface Edit {
  shortId: string;
  fields: Partial<ListedThread>;
}

/**
 * The threads of one group, latest activity first. Changes lie over the loaded list until a load that began after
 * the service took them has answered, so an answer that was on its way never turns a row back.
 */
export class ThreadListVM extends ProviderListener {
  readonly groupNo: string;
  /** Absent until the first answer. Later loads leave the rows in place. */
  threads: ListedThread[] | undefined;
  /** Why the last load failed; possibly empty. */
  failure: string | undefined;

  readonly #request: (groupNo: string) => Promise<ListedThread[]>;
  readonly #latest = new LatestAnswer();
  readonly #sending = new Set<Edit>();
  readonly #stored = new Set<Edit>();
  #loaded: ListedThread[] | undefined;
  #mounted = false;
  #stopListening: (() => void) | undefined;

  constructor(groupNo: string, request = requestThreads) {
    super();
    this.groupNo = groupNo;
    this.#request = request;
  }

  override didMount(): void {
    this.#mounted = true;
    this.#stopListening = addCurrentImChannelInfoListener(this.#onChannelInfo);
    void this.load();
  }

  override didUnMount(): void {
    this.#mounted = false;
    this.#stopListening?.();
    this.#latest.drop();
  }

  override renew(): void {
    void this.load();
  }

  async load(): Promise<void> {
    if (!this.#mounted) return;
    const known = [...this.#stored];
    this.failure = undefined;
    this.notifyListener();
    await this.#latest.run(
      () => this.#request(this.groupNo),
      (threads) => {
        for (const edit of known) this.#stored.delete(edit);
        this.#loaded = threads;
        this.#publish();
      },
      (error) => {
        this.failure = extractErrorMsg(error);
        this.notifyListener();
      },
    );
  }

  find(shortId: string): ListedThread | undefined {
    return this.threads?.find((thread) => thread.short_id === shortId);
  }

  /** For what the service has said already. */
  update(shortId: string, fields: Partial<ListedThread>): void {
    this.#stored.add({ shortId, fields });
    this.#publish();
  }

  /** Shows the change at once, and takes it back when the request rejects. */
  async change(shortId: string, fields: Partial<ListedThread>, request: () => Promise<unknown>): Promise<void> {
    const edit = { shortId, fields };
    this.#sending.add(edit);
    this.#publish();
    try {
      await request();
      this.#stored.add(edit);
    } finally {
      this.#sending.delete(edit);
      this.#publish();
    }
  }

  /** Whether a request about this field of the row is under way. */
  isChanging(shortId: string, field: keyof ListedThread): boolean {
    return [...this.#sending].some((edit) => edit.shortId === shortId && field in edit.fields);
  }

  /** What others rename or archive is announced for the channel. It may have been cached long ago, so the list asks. */
  readonly #onChannelInfo = ({ channel }: ChannelInfo): void => {
    const row = this.threads?.find((thread) => thread.channel_id === channel.channelID);
    const known = getCurrentImChannelInfo(channel)?.orgData.thread;
    if (row && isJsonObject(known) && (known.name !== row.name || known.status !== row.status)) void this.load();
  };

  #publish(): void {
    const edits = [...this.#stored, ...this.#sending];
    const edited = (thread: ListedThread): ListedThread =>
      Object.assign({}, thread, ...edits.filter((edit) => edit.shortId === thread.short_id).map((edit) => edit.fields));
    this.threads = this.#loaded?.map(edited).sort((a, b) => sortTime(b) - sortTime(a));
    this.notifyListener();
  }
}

const sortTime = (thread: ThreadRecord) => Date.parse(lastActivityOf(thread)) || 0;

/** The rows are sorted by it and show it. A message doesn't count as an update of its thread. */
export function lastActivityOf({ last_message_at, updated_at, created_at }: ThreadRecord): string {
  return last_message_at || updated_at || created_at;
}

/** The list is worth showing without its stars, so a failed follow list counts as an empty one. */
async function requestThreads(groupNo: string): Promise<ListedThread[]> {
  const [threads, follows] = await Promise.all([
    ZERuv.dataSource.channelDataSource.threadList(groupNo, FIRST_PAGE),
    SidebarService.sync({ tab: 'follow', device_uuid: ZERuv.shared.deviceId }).catch(() => undefined),
  ]);
  const followed = new Set(
    follows?.items
      ?.filter((item) => item.target_type === SidebarTargetType.THREAD && item.is_followed)
      .map((item) => item.target_id),
  );
  return threads.map((thread) => ({ ...thread, is_followed: followed.has(thread.channel_id) }));
}
