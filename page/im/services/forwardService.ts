/*
 * Sends contents to several channels and answers a report of what failed. The contents for all
 * targets are built first, then disbanded channels are marked as failed, and the remaining ones
 * are sent to one after another or together. A refused send becomes an entry in the report, while
 * an expired context rejects the whole forward. Each call works on its own failure list, which its
 * sends fill and the report hands out at the end.
 */
import { getImChannelInfo } from '@/imClient/cache/channelInfo';
import { isConversationDisbanded } from '@/imClient/cache/groupDisband';
import type { ChannelRef } from '@/imClient/channelIds';
import { type MessageContent, PlainTextContent } from '@/imClient/contents';
import { type Channel, type Message, MessageSetting } from '@/imClient/records';
import { spaceNamedTo } from '../conversation/sending/namedSpace';
import { sendQueueOf } from '../conversation/sending/sendQueue';
import { applyMsgLevelExternalFieldsWithFallback } from '../convert/senderSpace';
import { wrapSendContentForInjection } from '../convert/sendInjection';
import { MessageWrap } from '../message/messageWrap';
import { pageSourceScope, type SourceScope } from '../sources/sourceScope';
import type { ForwardFailure, ForwardReport } from './forwardReport';
import { wait } from './wait';

type Mode = 'serial' | 'parallel';
type ForwardScope = Pick<SourceScope, 'im' | 'clock'>;
/**
 * Called once for each target, so every channel can get content objects of its own.
 */
type ContentFactory = (target: Channel) => MessageContent | MessageContent[];

export interface ForwardOptions {
  /** Asked at each step. Once it answers false the forward rejects; what was sent stays sent. */
  isActive?: () => boolean;
  /**
   * Stands in for the client's own send. If it rejects, the content is reported as failed and the
   * error is kept.
   */
  sender?: (content: MessageContent, channel: Channel, setting: MessageSetting) => Promise<Message>;
  /** Parallel when not given. */
  channelMode?: Mode;
  /** Serial when not given: a target's contents keep their order, and none follows a failure. */
  messageMode?: Mode;
  /**
   * Counts only in serial message mode, and only between the contents of one target: three
   * contents make two pauses.
   */
  interMessageDelayMs?: number;
  /** Goes into the contents for person channels. */
  spaceId?: string | null;
  /**
   * Called when the sender has answered, which may be before the service accepts the message. It
   * runs outside the error handling of the send, so an exception in it rejects the forward.
   */
  onSent?: (message: Message, channel: Channel, index?: number) => void;
}

interface Target {
  channel: Channel;
  contents: MessageContent[];
  /**
   * Set by the first failure of any content. It ends a serial run for this target and is what
   * `failedTargets` counts.
   */
  failed: boolean;
}

/** Every forward of the client goes through here. A failed send is reported, not thrown. */
export const ForwardService = {
  send(
    targets: readonly Channel[],
    contentsFor: ContentFactory,
    options: ForwardOptions = {},
    scope: ForwardScope = pageSourceScope,
  ): Promise<ForwardReport> {
    return new Forward(options, scope).run(targets, contentsFor);
  },
};

export function forwardPlainText(
  targets: readonly Channel[],
  text: string,
  options?: ForwardOptions,
  scope?: ForwardScope,
): Promise<ForwardReport> {
  // Builds a new content for each target. As it is a lone one, failures carry no `messageIndex`.
  return ForwardService.send(targets, () => new PlainTextContent(text), options, scope);
}

/**
 * Holds the state of one forward. `run` is meant for a single call, since a second one would add
 * to the same failures.
 */
class Forward {
  readonly #options: ForwardOptions;
  readonly #scope: ForwardScope;
  readonly #failures: ForwardFailure[] = [];

  constructor(options: ForwardOptions, scope: ForwardScope) {
    this.#options = options;
    this.#scope = scope;
  }

  async run(channels: readonly Channel[], contentsFor: ContentFactory): Promise<ForwardReport> {
    // Also covers an empty list of targets, for which the check in the loop would never run.
    this.#requireActive();
    // Nothing is sent until every target has its contents, so a factory that throws leaves no
    // half-finished forward behind.
    const targets = channels.map((channel): Target => {
      this.#requireActive();
      return { channel, contents: toContentArray(contentsFor(channel)), failed: false };
    });

    const disbanded = targets.filter(({ channel }) => isConversationDisbanded(this.#scope.im, channel));
    // Each content gets its own entry: a disbanded group that was to get three messages adds three
    // failures but one failed target.
    for (const target of disbanded) this.#failFrom(target, 0, { reason: 'disbanded' });

    const open = targets.filter((target) => !target.failed);
    // With parallel channels an expiry rejects at once, but sends that have already begun are not
    // called back.
    if (this.#options.channelMode === 'serial') for (const target of open) await this.#sendTo(target);
    else await Promise.all(open.map((target) => this.#sendTo(target)));

    return {
      targets: targets.length,
      failedTargets: targets.filter((target) => target.failed).length,
      messageAttempts: targets.reduce((sum, { contents }) => sum + contents.length, 0),
      failedMessages: this.#failures.length,
      disbanded: disbanded.length,
      failures: this.#failures,
    };
  }

  async #sendTo(target: Target): Promise<void> {
    const { messageMode = 'serial', interMessageDelayMs = 0 } = this.#options;
    // `#sendOne` turns a refusal into an entry instead of rejecting, so one failed content doesn't
    // cut the others short.
    if (messageMode !== 'serial') {
      await Promise.all(target.contents.map((content, index) => this.#sendOne(target, content, index)));
      return;
    }
    for (const [index, content] of target.contents.entries()) {
      if (index > 0 && interMessageDelayMs > 0) await wait(this.#scope.clock, interMessageDelayMs);
      await this.#sendOne(target, content, index);
      // A refusal shows only in `failed`, as `#sendOne` resolves either way. The refused content
      // has its entry already, so the rest starts at the next index: if 1 of three is refused,
      // only 2 is added here.
      if (target.failed) return this.#failFrom(target, index + 1, { reason: 'send-error' });
    }
  }

  async #sendOne(target: Target, content: MessageContent, index: number): Promise<void> {
    const { im } = this.#scope;
    const { channel } = target;
    // The default calls `send` as a method of the chat manager, which keeps its `this`.
    const { sender = (...values) => im.chatManager.send(...values), spaceId, onSent } = this.#options;
    const { humans, ais } = readMention(content);
    const injected = wrapSendContentForInjection(content, {
      spaceId: spaceNamedTo(channel, spaceId, im),
      mentionHumans: humans,
      mentionAis: ais,
    });

    // The last check before the message leaves. It stands outside the `try`, or an expiry would be
    // reported as a failed send.
    this.#requireActive();
    let message: Message;
    try {
      message = await sender(injected, channel, buildSetting(channel, im));
    } catch (error) {
      // A refusal that arrives after the context is gone rejects the forward and isn't added to
      // the report.
      this.#requireActive();
      return this.#fail(target, index, { reason: 'send-error', error });
    }
    // No page would bring it while it waits or after a refusal, and its conversation is mostly closed.
    sendQueueOf(im).add(new MessageWrap(message));
    // Comes after the message has joined the send queue: an expiry now skips the callback, but the
    // queue still has what was sent.
    this.#requireActive();
    applyMsgLevelExternalFieldsWithFallback(message, undefined, im);
    onSent?.(message, channel, reportedIndex(target, index));
  }

  /**
   * Marks the target even if no content is left from `firstIndex` on, as after a refusal of the
   * last one.
   */
  #failFrom(target: Target, firstIndex: number, cause: Pick<ForwardFailure, 'reason'>): void {
    target.failed = true;
    for (let index = firstIndex; index < target.contents.length; index++) this.#fail(target, index, cause);
  }

  #fail(target: Target, index: number, cause: Pick<ForwardFailure, 'reason' | 'error'>): void {
    target.failed = true;
    this.#failures.push({ channelID: target.channel.channelID, messageIndex: reportedIndex(target, index), ...cause });
  }

  #requireActive(): void {
    // Only a plain false ends the forward. Without `isActive` the context counts as lasting.
    if (this.#options.isActive?.() === false) throw new Error('Forward context expired');
  }
}

/** A lone content has no index. */
function reportedIndex({ contents }: Target, index: number): number | undefined {
  return contents.length > 1 ? index : undefined;
}

function toContentArray(value: MessageContent | MessageContent[]): MessageContent[] {
  return Array.isArray(value) ? value : [value];
}

function readMention({ mention }: MessageContent): { humans: boolean; ais: boolean } {
  return { humans: Boolean(mention?.humans), ais: Boolean(mention?.ais) };
}

/** Asks for read receipts where the channel has them switched on. */
export function buildSetting(channel: ChannelRef, im = pageSourceScope.im): MessageSetting {
  const setting = new MessageSetting();
  // A channel whose info isn't cached gets no receipt request, since undefined is not 1.
  setting.receiptEnabled = getImChannelInfo(im, channel)?.orgData.receipt === 1;
  return setting;
}
