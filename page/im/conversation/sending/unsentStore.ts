import { durableLocalStorage } from '@/framework/durable/durableStorage';
import { readStoredJson, type SafeStorage } from '@/framework/session/safeStorage';
import type { UnsentRecord } from '@/imClient/chatManager';
import { systemClock } from '@/imClient/clock';
import { UploadContent } from '@/imClient/contents';
import { isJsonObject, MessageReasonCode } from '@/imClient/frames';
import type { ImClient } from '@/imClient/ImClient';
import type { Unsubscribe } from '@/imClient/listeners';
import { TaskStatus } from '@/imClient/messageTask';
import { RecentKeys } from '@/imClient/recentKeys';
import { Channel, ConversationAction, type Message, MessageStatus } from '@/imClient/records';
import { MessageWrap } from '../../message/messageWrap';
import type { ImScope } from '../../model/imScope';
import { wait } from '../../services/wait';
import { sendQueueOf } from './sendQueue';

/** After that the talk has moved on, and the writer decides whether it still goes out. */
const SENT_BY_ITSELF_WITHIN_SEC = 600;
/** How long a page that is being replaced may still hold its lock. */
const HANDOVER_MS = 3000;
/** How long a window may take to load anew before another one takes its messages. */
const RELOAD_MS = 8000;
const REMEMBERED_MESSAGES = 500;

interface Surroundings {
  storage?: SafeStorage;
  /** Missing where the page isn't served securely. Two windows may then both send a message, and the server drops one. */
  locks?: Pick<LockManager, 'request'>;
  /** Tells what other windows store. */
  events?: Partial<Pick<Window, 'addEventListener'>>;
}

/**
 * Keeps a user's unsent messages over a reload or restart, and for the user's other windows when this one is closed. Each
 * page writes a list of its own and holds the lock of that name while it lives; then another one takes the list over.
 */
export class UnsentStore {
  readonly #scope: ImScope;
  readonly #im: ImClient;
  readonly #uid: string;
  readonly #storage: SafeStorage;
  readonly #locks: Surroundings['locks'];
  readonly #events: NonNullable<Surroundings['events']>;
  readonly #prefix: string;
  readonly #key: string;
  /** By client message number, in the order of sending. A file that only this page has just keeps its place. */
  readonly #records = new Map<string, UnsentRecord | undefined>();
  /** The user's messages that have shown here, from whichever window. */
  readonly #known = new RecentKeys(REMEMBERED_MESSAGES);
  #stops: Unsubscribe[] = [];
  #timer?: ReturnType<typeof setTimeout>;

  constructor(
    scope: ImScope,
    { storage = durableLocalStorage, locks = globalThis.navigator?.locks, events = globalThis }: Surroundings = {},
  ) {
    this.#scope = scope;
    this.#im = scope.im;
    this.#uid = scope.uid;
    this.#storage = storage;
    this.#locks = locks;
    this.#events = events;
    this.#prefix = `zuno.unsent:${encodeURIComponent(scope.uid)}:`;
    this.#key = this.#prefix + scope.im.chatManager.instanceId;
  }

  get hasMessages(): boolean {
    return this.#list().length > 0;
  }

  start(): void {
    const { chatManager, conversationManager, taskManager } = this.#im;
    this.#stops = [
      chatManager.addMessageListener((message) => this.#keep(message)),
      taskManager.addListener(({ status, message }) => status === TaskStatus.success && this.#keep(message)),
      chatManager.addMessageStatusListener(({ clientMsgNo, reasonCode }) => this.#settle(clientMsgNo, reasonCode)),
      sendQueueOf(this.#im).onRemoved((clientMsgNo) => this.#forget(clientMsgNo)),
      conversationManager.addConversationListener(({ channel }, action) => {
        if (action === ConversationAction.remove) this.#noteRemoved(channel);
      }),
    ];
    if (this.#locks) this.#waitForOtherPages(this.#locks);
    else for (const key of this.#storedKeys()) this.#takeOver(key);
  }

  /** What is stored stays for the next page. */
  stop(): void {
    this.flush();
    for (const stop of this.#stops.splice(0)) stop();
    this.#records.clear();
  }

  /** The user signs out: nothing of theirs stays, from any window. */
  erase(): void {
    this.stop();
    for (const key of this.#storedKeys()) this.#storage.removeItem(key);
  }

  /** Writes now what would have been written after this task, and what a sign-out in another window has erased. */
  readonly flush = (): void => {
    if (this.#timer !== undefined || this.hasMessages) this.#write();
  };

  #list(): UnsentRecord[] {
    return [...this.#records.values()].filter((record) => record !== undefined);
  }

  #write(): boolean {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    const list = this.#list();
    if (list.length > 0) return this.#storage.setItem(this.#key, JSON.stringify(list));
    this.#storage.removeItem(this.#key);
    return true;
  }

  #keep(message: Message): void {
    const { clientMsgNo, channel, content, setting, timestamp, writtenAt } = message;
    if (message.fromUID !== this.#uid) return;
    this.#known.add(clientMsgNo);
    if (message.status !== MessageStatus.waiting) return;
    // A local file can't be stored, but its message can once the file is on the service.
    if (content instanceof UploadContent && !content.isStored) {
      this.#records.set(clientMsgNo, undefined);
      return;
    }
    const { channelID: channelId, channelType } = channel;
    this.#set({
      clientMsgNo,
      channelId,
      channelType,
      setting: setting.toByte(),
      payload: content.encodePayload(),
      timestamp,
      writtenAt,
      quotes: content.reply?.clientMsgNo,
    });
  }

  #settle(clientMsgNo: string, reasonCode: number): void {
    const record = this.#records.get(clientMsgNo);
    if (reasonCode === MessageReasonCode.reasonSuccess) this.#forget(clientMsgNo);
    else if (record) this.#set({ ...record, failedWith: reasonCode });
  }

  #set(record: UnsentRecord): void {
    this.#records.set(record.clientMsgNo, record);
    this.#timer ??= setTimeout(this.flush);
  }

  /** The next page doesn't list a hidden chat again for what has failed there. */
  #noteRemoved(channel: Channel): void {
    for (const record of this.#list()) {
      if (channel.isEqual(new Channel(record.channelId, record.channelType))) this.#set({ ...record, isRemoved: true });
    }
  }

  #forget(clientMsgNo: string): void {
    if (this.#records.delete(clientMsgNo)) this.#timer ??= setTimeout(this.flush);
  }

  /** The list that was begun first is the first to be sent. */
  #storedKeys(): string[] {
    const begunAt = (key: string) => readRecords(this.#storage, key)[0]?.writtenAt ?? 0;
    const keys = this.#storage.keys().filter((key) => key.startsWith(this.#prefix));
    return keys.sort((a, b) => begunAt(a) - begunAt(b));
  }

  #waitForOtherPages(locks: Pick<LockManager, 'request'>): void {
    const stopping = new AbortController();
    const { signal } = stopping;
    const stopped = new Promise<void>((resolve) => signal.addEventListener('abort', () => resolve()));
    this.#stops.push(() => stopping.abort());
    const awaited = new Set([this.#key]);

    const inherit = async (key: string, soon?: AbortSignal) => {
      if (awaited.has(key)) return;
      awaited.add(key);
      // The lock is kept: another window's copy of the storage may be late, and still have the list.
      const takeOver = () => {
        this.#takeOver(key);
        return stopped;
      };
      if (soon) await locks.request(key, { signal: AbortSignal.any([signal, soon]) }, takeOver).catch(() => {});
      // A page that lives sends its own. When it has gone, its window comes first, should that be loading anew.
      await locks.request(key, { signal }, () => {});
      await wait(systemClock, RELOAD_MS, signal);
      await locks.request(key, { signal }, takeOver);
    };

    locks.request(this.#key, () => stopped).catch(() => {});
    const onStored = ({ key, newValue }: StorageEvent) => {
      if (key?.startsWith(this.#prefix) && newValue !== null) inherit(key).catch(() => {});
    };
    this.#events.addEventListener?.('storage', onStored, { signal });
    // A browser may freeze the page that the user leaves, with all its locks, and bring it back.
    const freeze = () => {
      stopping.abort();
      this.#events.addEventListener?.('pageshow', () => this.#waitForOtherPages(locks), { once: true });
    };
    this.#events.addEventListener?.('pagehide', freeze, { signal });
    // One of them may be this window's own, from before it was loaded anew.
    for (const key of this.#storedKeys()) inherit(key, AbortSignal.timeout(HANDOVER_MS)).catch(() => {});
  }

  #takeOver(key: string): void {
    const oldest = Date.now() / 1000 - SENT_BY_ITSELF_WITHIN_SEC;
    let writtenAt = 0;
    for (const stored of readRecords(this.#storage, key)) {
      // The clock may have been set back between two of them.
      writtenAt = Math.max(writtenAt, stored.writtenAt ?? 0);
      if (!this.#known.add(stored.clientMsgNo)) continue;
      const failure = stored.timestamp < oldest && { failedWith: MessageReasonCode.reasonUnknown };
      const record = { ...failure, ...stored, writtenAt };
      this.#set(record);
      const restored = new MessageWrap(this.#im.chatManager.restore(record, this.#uid), this.#scope);
      sendQueueOf(this.#im).add(restored);
      if (record.isRemoved) this.#im.conversationManager.noteRemoved(restored.message);
      if (record.failedWith !== undefined) this.#im.chatManager.reportFailure(restored.message, record.failedWith);
    }
    // The old list goes only once the new one stands.
    if (this.#write()) this.#storage.removeItem(key);
  }
}

function readRecords(storage: SafeStorage, key: string): UnsentRecord[] {
  const list = readStoredJson(storage, key);
  return Array.isArray(list) ? list.filter(isUnsentRecord) : [];
}

function isUnsentRecord(value: unknown): value is UnsentRecord {
  return (
    isJsonObject(value) &&
    isJsonObject(value.payload) &&
    [value.clientMsgNo, value.channelId].every((field) => typeof field === 'string') &&
    [value.channelType, value.setting, value.timestamp].every(Number.isFinite)
  );
}
