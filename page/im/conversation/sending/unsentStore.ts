import { durableLocalStorage } from '@/framework/durable/durableStorage';
import { readStoredJson, type SafeStorage } from '@/framework/session/safeStorage';
import type { UnsentRecord } from '@/imClient/chatManager';
import { UploadContent } from '@/imClient/contents';
import { isJsonObject, MessageReasonCode } from '@/imClient/frames';
import type { ImClient } from '@/imClient/ImClient';
import type { Unsubscribe } from '@/imClient/listeners';
import { TaskStatus } from '@/imClient/messageTask';
import { type Message, MessageStatus } from '@/imClient/records';
import { MessageWrap } from '../../message/messageWrap';
import type { ImScope } from '../../model/imScope';
import { sendQueueOf } from './sendQueue';

/** After that the talk has moved on, and the writer decides whether it still goes out. */
const SENT_BY_ITSELF_WITHIN_SEC = 600;
/** How long a page that is being replaced may still hold its lock. */
const HANDOVER_MS = 3000;

interface Surroundings {
  storage?: SafeStorage;
  /** Missing where the page isn't served securely. Two windows may then both send a message, and the server drops one. */
  locks?: Pick<LockManager, 'request'>;
}

/**
 * Keeps a user's unsent messages over a reload or restart. Each page writes a list of its own and holds the lock of
 * that name while it lives; a page that starts takes over the lists whose pages have gone.
 */
export class UnsentStore {
  readonly #scope: ImScope;
  readonly #im: ImClient;
  readonly #uid: string;
  readonly #storage: SafeStorage;
  readonly #locks: Surroundings['locks'];
  readonly #prefix: string;
  readonly #key: string;
  /** By client message number, in the order of sending. A file that only this page has just keeps its place. */
  readonly #records = new Map<string, UnsentRecord | undefined>();
  #stops: Unsubscribe[] = [];
  #timer?: ReturnType<typeof setTimeout>;

  constructor(
    scope: ImScope,
    { storage = durableLocalStorage, locks = globalThis.navigator?.locks }: Surroundings = {},
  ) {
    this.#scope = scope;
    this.#im = scope.im;
    this.#uid = scope.uid;
    this.#storage = storage;
    this.#locks = locks;
    this.#prefix = `zuno.unsent:${encodeURIComponent(scope.uid)}:`;
    this.#key = this.#prefix + scope.im.chatManager.instanceId;
  }

  get hasMessages(): boolean {
    return this.#list().length > 0;
  }

  /** Resolves when the lists of earlier pages have been taken over. */
  async start(): Promise<void> {
    const { chatManager, taskManager } = this.#im;
    this.#stops = [
      chatManager.addMessageListener((message) => this.#keep(message)),
      taskManager.addListener(({ status, message }) => status === TaskStatus.success && this.#keep(message)),
      chatManager.addMessageStatusListener(({ clientMsgNo, reasonCode }) => this.#settle(clientMsgNo, reasonCode)),
      sendQueueOf(this.#im).onRemoved((clientMsgNo) => this.#forget(clientMsgNo)),
    ];
    const stopped = new Promise<void>((resolve) => this.#stops.push(resolve));
    this.#locks?.request(this.#key, () => stopped).catch(() => {});
    await Promise.all(this.#storedKeys().map((key) => this.#takeOverWhenFree(key)));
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
    const { clientMsgNo, channel, content, setting, timestamp } = message;
    if (message.fromUID !== this.#uid || message.status !== MessageStatus.waiting) return;
    // A local file can't be stored, but its message can once the file is on the service.
    if (content instanceof UploadContent && !content.isStored) {
      this.#records.set(clientMsgNo, undefined);
      return;
    }
    const { channelID: channelId, channelType } = channel;
    const payload = content.encodePayload();
    this.#set({ clientMsgNo, channelId, channelType, setting: setting.toByte(), payload, timestamp });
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

  #forget(clientMsgNo: string): void {
    if (this.#records.delete(clientMsgNo)) this.#timer ??= setTimeout(this.flush);
  }

  #storedKeys(): string[] {
    return this.#storage.keys().filter((key) => key.startsWith(this.#prefix));
  }

  async #takeOverWhenFree(key: string): Promise<void> {
    if (!this.#locks) return this.#takeOver(key);
    // The wait runs out for a page that lives, and that one sends its own.
    await this.#locks
      .request(key, { signal: AbortSignal.timeout(HANDOVER_MS) }, () => this.#takeOver(key))
      .catch(() => {});
  }

  #takeOver(key: string): void {
    if (this.#stops.length === 0) return;
    const oldest = Date.now() / 1000 - SENT_BY_ITSELF_WITHIN_SEC;
    for (const stored of readRecords(this.#storage, key)) {
      if (this.#records.has(stored.clientMsgNo)) continue;
      const record = stored.timestamp < oldest ? { failedWith: MessageReasonCode.reasonUnknown, ...stored } : stored;
      this.#set(record);
      const restored = new MessageWrap(this.#im.chatManager.restore(record, this.#uid), this.#scope);
      sendQueueOf(this.#im).add(restored);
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
