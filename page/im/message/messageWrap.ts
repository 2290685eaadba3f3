import { getImChannelInfo } from '@/imClient/cache/channelInfo';
import { getImChannelSubscribers } from '@/imClient/cache/subscribers';
import { watchImSender } from '@/imClient/cache/watch';
import { CHANNEL_TYPE_PERSON, owningGroupOf } from '@/imClient/channelIds';
import { BuiltInContentType, type MessageContent, textOf } from '@/imClient/contents';
import { MessageReasonCode, StreamFlag } from '@/imClient/frames';
import type { Unsubscribe } from '@/imClient/listeners';
import { type ChannelInfo, type Message, MessageStatus } from '@/imClient/records';
import { type ImScope, pageScope } from '../model/imScope';
import { OrderFactor } from '../model/messagePaging';
import { BubblePosition, isMessageContinuation } from './continuation';
import { isFlameContent } from './flame';
import { type MentionUidState, mentionUidStateFromRobot, readMessageMention } from './mentions';
import { MessageFields } from './messageFields';
import { findMentionsAgain, type Part, splitIntoParts } from './parts';

/** A message as the list shows it. */
export class MessageWrap extends MessageFields {
  readonly #scope: ImScope;
  #parts?: Part[];
  #reasonCode: number = MessageReasonCode.reasonUnknown;
  /** The sort key. The conversation's model sets it for a message that has no sequence yet. */
  order: number;
  /** The neighbours in the list. They are no part of the revision: a row compares `bubblePosition` as well. */
  preMessage?: MessageWrap;
  nextMessage?: MessageWrap;
  /** Selected in multi-select mode. Whoever sets one of these four calls `touch`. */
  checked = false;
  /** The row plays its highlight once and clears this. */
  locateRemind = false;
  /** When a progress card arrived or was last edited, in seconds. */
  progressUpdatedAtSec?: number;
  /** A progress card that its agent left running was finished on this client only. */
  localFallbackApplied = false;

  constructor(message: Message, scope = pageScope) {
    super(message);
    this.#scope = scope;
    this.order = message.messageSeq > 0 ? message.messageSeq * OrderFactor : 0;
  }

  get send(): boolean {
    return this.fromUID === this.#scope.uid;
  }

  /** The sender, as far as the cache knows them. */
  get from(): ChannelInfo | undefined {
    return this.#personInfo(this.fromUID);
  }

  /** Tells of changes of this sender only. */
  watchSender(listener: () => void): Unsubscribe {
    return watchImSender(this.#scope.im, this.channel, this.fromUID, listener);
  }

  get fromIsExternal(): boolean {
    return this.message.from_is_external === 1;
  }

  get fromSourceSpaceName(): string | undefined {
    return this.message.from_source_space_name || undefined;
  }

  get fromHomeSpaceId(): string | undefined {
    return this.message.from_home_space_id || undefined;
  }

  get fromHomeSpaceName(): string | undefined {
    return this.message.from_home_space_name || undefined;
  }

  /** Kept on the wrapper, not on the record: an acknowledgement has to set it on every wrapper of the message. */
  get reasonCode(): number {
    return this.status === MessageStatus.normal ? MessageReasonCode.reasonSuccess : this.#reasonCode;
  }

  set reasonCode(reasonCode: number) {
    this.#reasonCode = reasonCode;
    this.touch();
  }

  get isStreaming(): boolean {
    return this.streamOn && this.message.streamFlag !== StreamFlag.end;
  }

  /** Burn after reading. */
  get flame(): boolean {
    return isFlameContent(this.content);
  }

  get parts(): Part[] {
    this.#parts ??= this.#splitText();
    return this.#parts;
  }

  /** To be called when the text, its edit or the emoji table has changed. */
  resetParts(): void {
    this.#parts = undefined;
    this.touch();
  }

  get isContinueFromPrevious(): boolean {
    return isMessageContinuation(this.preMessage, this);
  }

  get isContinueToNext(): boolean {
    return isMessageContinuation(this, this.nextMessage);
  }

  get bubblePosition(): BubblePosition {
    if (this.isContinueFromPrevious) return this.isContinueToNext ? BubblePosition.middle : BubblePosition.last;
    return this.isContinueToNext ? BubblePosition.first : BubblePosition.single;
  }

  #splitText(): Part[] {
    if (this.contentType !== BuiltInContentType.text) return [];
    const { isEdit, contentEdit } = this.remoteExtra;
    const rules = { emojiPattern: this.#scope.emojiRegExp(), stateOf: (uid: string) => this.#stateOf(uid) };
    const mention = readMessageMention(this.content);
    const written = splitIntoParts(plainTextOf(this.content), mention, rules);
    if (!isEdit || !contentEdit) return written;
    const text = plainTextOf(contentEdit);
    const edited = readMessageMention(contentEdit) ?? { all: mention?.all, entities: findMentionsAgain(written, text) };
    return splitIntoParts(text, edited, rules);
  }

  #stateOf(uid: string): MentionUidState {
    const members = getImChannelSubscribers(this.#scope.im, owningGroupOf(this.channel) ?? this.channel);
    const asMember = mentionUidStateFromRobot(members.find((member) => member.uid === uid)?.orgData?.robot);
    return asMember === 'unknown' ? mentionUidStateFromRobot(this.#personInfo(uid)?.orgData.robot) : asMember;
  }

  #personInfo(uid: string): ChannelInfo | undefined {
    return getImChannelInfo(this.#scope.im, { channelID: uid, channelType: CHANNEL_TYPE_PERSON });
  }
}

function plainTextOf(content: MessageContent): string {
  return 'text' in content ? textOf(content.text) : '';
}
