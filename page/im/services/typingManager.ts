import { ListenerList } from '@/framework/registry/listenerList';
import { type ChannelRef, channelKeyOf } from '@/imClient/channelIds';
import type { Cancel, Clock } from '@/imClient/clock';
import { MessageContent } from '@/imClient/contents';
import { type Channel, Message } from '@/imClient/records';
import { MessageContentTypeConst } from '../model/contentTypes';
import { pageSourceScope, type SourceScope } from '../sources/sourceScope';

const TYPING_TIMEOUT_MS = 8000;

export type TypingListener = (channel: Channel, isTyping: boolean) => void;

interface Typer {
  readonly fromUID: string;
  readonly fromName: string;
}

/** The content of the row that shows somebody typing. It is never sent or stored. */
export class TypingContent extends MessageContent implements Typer {
  readonly fromUID: string;
  readonly fromName: string;

  constructor(fromUID: string, fromName: string) {
    super();
    this.fromUID = fromUID;
    this.fromName = fromName;
  }

  override get contentType(): number {
    return MessageContentTypeConst.typing;
  }
}

/** One indicator with its timer. */
class Typing implements Typer {
  readonly fromUID: string;
  readonly fromName: string;
  readonly #clock: Clock;
  readonly #onTimeout: () => void;
  #cancel?: Cancel;

  constructor({ fromUID, fromName }: Typer, clock: Clock, onTimeout: () => void) {
    this.fromUID = fromUID;
    this.fromName = fromName;
    this.#clock = clock;
    this.#onTimeout = onTimeout;
  }

  start(): void {
    this.#cancel = this.#clock.after(TYPING_TIMEOUT_MS, this.#onTimeout);
  }

  restart(): void {
    this.stop();
    this.start();
  }

  stop(): void {
    this.#cancel?.();
  }
}

/** Who is typing where. A channel has one indicator, which keeps the name of whoever began. */
export class TypingManager {
  static readonly shared = new TypingManager();

  readonly #scope: Pick<SourceScope, 'uid' | 'clock'>;
  readonly #entries = new Map<string, { typing: Typing; channel: Channel }>();
  readonly #listeners = new ListenerList<Parameters<TypingListener>>();

  constructor(scope: Pick<SourceScope, 'uid' | 'clock'> = pageSourceScope) {
    this.#scope = scope;
  }

  addTyping(channel: Channel, fromUID: string, fromName: string): void {
    if (fromUID === this.#scope.uid) return;
    const running = this.getTyping(channel);
    if (running) {
      running.restart();
      return;
    }
    const typing = new Typing({ fromUID, fromName }, this.#scope.clock, () => this.removeTyping(channel));
    this.#entries.set(channelKeyOf(channel), { typing, channel });
    typing.start();
    this.#listeners.call(channel, true);
  }

  removeTyping(channel: Channel): void {
    this.getTyping(channel)?.stop();
    this.#entries.delete(channelKeyOf(channel));
    this.#listeners.call(channel, false);
  }

  resetAll(): void {
    const entries = [...this.#entries.values()];
    for (const { typing } of entries) typing.stop();
    this.#entries.clear();
    for (const { channel } of entries) this.#listeners.call(channel, false);
  }

  hasTyping(channel: ChannelRef): boolean {
    return this.#entries.has(channelKeyOf(channel));
  }

  getTyping(channel: ChannelRef): Typing | undefined {
    return this.#entries.get(channelKeyOf(channel))?.typing;
  }

  /** A new message for the end of the channel's list, while somebody types there. */
  getFakeTypingMessage(channel: Channel): Message | undefined {
    const typing = this.getTyping(channel);
    if (!typing) return undefined;
    const message = new Message(channel, new TypingContent(typing.fromUID, typing.fromName));
    message.fromUID = typing.fromUID;
    message.clientMsgNo = typing.fromUID;
    message.timestamp = this.#scope.clock.now() / 1000;
    return message;
  }

  /** Answers the removal. */
  addTypingListener(listener: TypingListener): () => void {
    return this.#listeners.add(listener);
  }

  removeTypingListener(listener: TypingListener): void {
    this.#listeners.remove(listener);
  }
}
