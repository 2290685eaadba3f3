import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { addCurrentImChannelInfoListener, getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { extractErrorMsg } from '@/framework/rest/normalizeApiError';
import { throttle } from '@/framework/timing/throttle';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import { SidebarTargetType } from '@/im/sidebar/sidebarRecords';
import { SidebarService } from '@/im/sidebar/sidebarServices';
import type { ThreadRecord } from '@/im/sources/sourceRecords';
import { CHANNEL_TYPE_THREAD, owningGroupOf } from '@/imClient/channelIds';
import { isJsonObject } from '@/imClient/frames';
import type { ChannelInfo, ImConversation } from '@/imClient/records';
import { SerialRuns } from '@/imClient/serialRuns';

const LOAD_EVERY_MS = 1000;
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
  #stops: (() => void)[] = [];

  constructor(groupNo: string, request = requestThreads) {
    super();
    this.groupNo = groupNo;
    this.#request = request;
  }

  override didMount(): void {
    this.#mounted = true;
    // Each waits for the one before. On a slow line they would overtake one another, and none would ever show.
    const loads = new SerialRuns();
    const load = () => void loads.run('', () => this.load());
    const loadSoon = throttle(load, LOAD_EVERY_MS);
    this.#stops = [
      addCurrentImChannelInfoListener(this.#onChannelInfo),
      currentImRuntime().conversationManager.addConversationListener((conversation) => {
        if (this.#isAboutThreads(conversation)) loadSoon();
      }),
      subscribeBus('vz:follows-changed', load),
      loadSoon.cancel,
    ];
    load();
  }

  override didUnMount(): void {
    this.#mounted = false;
    for (const stop of this.#stops.splice(0)) stop();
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

  /** Others write in a thread or delete it, or its notice tells the group of a new one. */
  #isAboutThreads({ channel, lastMessage }: ImConversation): boolean {
    if (owningGroupOf(channel)?.channelID !== this.groupNo) return false;
    return (
      channel.channelType === CHANNEL_TYPE_THREAD || lastMessage?.contentType === MessageContentTypeConst.threadCreated
    );
  }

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
