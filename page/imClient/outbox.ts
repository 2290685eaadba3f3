import type { Cancel, Clock } from './clock';
import { UploadContent } from './contents';
import { MessageReasonCode, type SendFrame } from './frames';
import { isOffline } from './link';
import { goesBefore, type Message } from './records';

const ACK_WITHIN_MS = 60_000;
/** No text waits longer for a file than this, except an answer to it. The time begins again with the next connection. */
export const UPLOAD_GOES_FIRST_FOR_MS = 30_000;
/** Other files don't wait longer for one above this size either: no photo waits for the end of a video. */
export const LARGE_FILE_BYTES = 8 * 1024 * 1024;
/** A backlog goes out as its acknowledgements come in, not in one long task. */
const MAX_IN_FLIGHT = 128;

interface Entry {
  message: Message;
  /** False while the upload is under way. */
  ready: boolean;
  /** A file that has been here for so long that others go first. */
  isLong?: boolean;
  /** It was here already when a connection opened. */
  isFromBefore?: boolean;
  cancelTimer?: Cancel;
}

interface OutboxEvents {
  write(frame: SendFrame): void;
  /** The message has left the outbox without an answer of the server. */
  giveUp(message: Message, reasonCode: number): void;
}

/**
 * Own messages from `send` until their acknowledgement. Those of one channel leave in the order in which they
 * came, but for what passes a file that takes long, and again in that order after each reconnect; the server knows a
 * repeat by its client message number.
 */
export class Outbox {
  readonly #clock: Clock;
  readonly #events: OutboxEvents;
  /** Both by client message number, in order. */
  #waiting = new Map<string, Entry>();
  readonly #inFlight = new Map<string, Entry>();
  /** Given up for lack of an answer, which this connection may still bring. */
  readonly #overdue = new Map<string, Message>();
  #connectedAs?: string;
  readonly clientSeqs = new Set<number>();

  constructor(clock: Clock, events: OutboxEvents) {
    this.#clock = clock;
    this.#events = events;
  }

  /** Gives the message its place in the line. It holds up its channel until it is released or taken out. */
  hold(message: Message): void {
    if (this.clientSeqs.has(message.clientSeq)) return;
    this.#overdue.delete(message.clientMsgNo);
    const entry: Entry = { message, ready: false };
    this.#letUploadGoFirst(entry);
    this.#waiting.set(message.clientMsgNo, entry);
    this.clientSeqs.add(message.clientSeq);
    if (!message.isInherited) return;
    for (const [clientMsgNo, other] of [...this.#waiting]) {
      if (!goesBefore(message, other.message)) continue;
      this.#waiting.delete(clientMsgNo);
      this.#waiting.set(clientMsgNo, other);
    }
  }

  /** One that waits for its turn. */
  find(clientMsgNo = ''): Message | undefined {
    return this.#waiting.get(clientMsgNo)?.message;
  }

  release(message: Message): void {
    const entry = this.#waiting.get(message.clientMsgNo);
    if (entry) entry.ready = true;
    this.flush();
  }

  /** Takes a message out, wherever it is. `flush` afterwards lets those behind it go. */
  take(clientMsgNo: string): Message | undefined {
    const entry = this.#inFlight.get(clientMsgNo) ?? this.#waiting.get(clientMsgNo);
    const message = entry?.message ?? this.#overdue.get(clientMsgNo);
    if (!message) return undefined;
    entry?.cancelTimer?.();
    this.#inFlight.delete(clientMsgNo);
    this.#waiting.delete(clientMsgNo);
    this.#overdue.delete(clientMsgNo);
    this.clientSeqs.delete(message.clientSeq);
    return message;
  }

  open(uid: string): void {
    this.#connectedAs = uid;
    for (const entry of this.#waiting.values()) {
      if (!entry.isFromBefore) this.#letUploadGoFirst(entry);
      entry.isFromBefore = true;
    }
    this.flush();
  }

  close(): void {
    for (const entry of this.#inFlight.values()) entry.cancelTimer?.();
    this.#connectedAs = undefined;
    this.#waiting = new Map([...this.#inFlight, ...this.#waiting]);
    this.#inFlight.clear();
    this.#overdue.clear();
  }

  flush(): void {
    /** By channel key; the second ones only for files. */
    const heldUp = new Set<string>();
    const filesHeldUp = new Set<string>();
    /** Files that take long and the answers to them, which let texts pass. */
    const passed = new Set<string>();
    for (const entry of this.#waiting.values()) {
      if (this.#connectedAs === undefined || this.#inFlight.size >= MAX_IN_FLIGHT) return;
      const { clientMsgNo, channel, content } = entry.message;
      const channelKey = channel.getChannelKey();
      // The acknowledgement that is still to come says how the quoted message is named.
      const quoted = content.reply?.clientMsgNo ?? '';
      const file = content instanceof UploadContent ? content.file : undefined;
      const mayGo = entry.ready && !heldUp.has(channelKey) && !(file && filesHeldUp.has(channelKey));
      if (passed.has(quoted)) passed.add(clientMsgNo);
      else if (mayGo && !this.#inFlight.has(quoted)) this.#write(entry);
      else if (!entry.isLong) heldUp.add(channelKey);
      else {
        passed.add(clientMsgNo);
        if (file && file.size <= LARGE_FILE_BYTES) filesHeldUp.add(channelKey);
      }
    }
  }

  #letUploadGoFirst(entry: Entry): void {
    if (!(entry.message.content instanceof UploadContent)) return;
    entry.cancelTimer?.();
    entry.cancelTimer = this.#clock.after(UPLOAD_GOES_FIRST_FOR_MS, () => {
      // A connection may be gone for half a minute before it is noticed.
      if (this.#connectedAs === undefined || isOffline()) return this.#letUploadGoFirst(entry);
      entry.isLong = true;
      this.flush();
    });
  }

  #write(entry: Entry): void {
    const { message } = entry;
    // What one user left unsent must not go out in the name of the next.
    if (message.fromUID !== this.#connectedAs) {
      this.#giveUp(message, MessageReasonCode.reasonUnknown);
      return;
    }
    try {
      this.#events.write(sendFrameOf(message));
    } catch (error) {
      console.error('[im] a message could not be written', error);
      this.#giveUp(message, MessageReasonCode.reasonPayloadDecodeError);
      return;
    }
    entry.cancelTimer?.();
    this.#waiting.delete(message.clientMsgNo);
    this.#inFlight.set(message.clientMsgNo, entry);
    entry.cancelTimer = this.#clock.after(ACK_WITHIN_MS, () => this.#timeOut(message));
  }

  #timeOut(message: Message): void {
    this.take(message.clientMsgNo);
    this.#overdue.set(message.clientMsgNo, message);
    this.#events.giveUp(message, MessageReasonCode.reasonUnknown);
    this.flush();
  }

  #giveUp(message: Message, reasonCode: number): void {
    this.take(message.clientMsgNo);
    this.#events.giveUp(message, reasonCode);
  }
}

/** Encoded only now: an upload writes its address into the content late. */
function sendFrameOf({ clientSeq, clientMsgNo, channel, setting, content }: Message): SendFrame {
  return {
    t: 'send',
    clientSeq,
    clientMsgNo,
    channelId: channel.channelID,
    channelType: channel.channelType,
    setting: setting.toByte(),
    payload: content.encodePayload(),
  };
}
