export type Payload = Record<string, unknown>;

export interface Reaction {
  uid: string;
  emoji: string;
  seq: number;
  withdrawn: boolean;
  createdAt: string;
}

/** What happened to a message after it was sent. Each change takes the room's next version. */
export interface MessageExtra {
  version: number;
  revoker?: string;
  edit?: { payload: Payload; at: number };
  readBy?: { uid: string; at: number }[];
}

export interface StreamPosition {
  no: string;
  seq: number;
  flag: number;
}

export interface StoredMessage {
  id: string;
  roomKey: string;
  seq: number;
  fromUid: string;
  clientMsgNo: string;
  clientSeq: number;
  /** Seconds. */
  timestamp: number;
  setting: number;
  redDot: boolean;
  payload: Payload;
  stream?: StreamPosition;
  extra?: MessageExtra;
  reactions?: Reaction[];
  deletedFor?: string[];
}

export interface RoomLog {
  /** The message with sequence n stands at index n - 1. */
  messages: StoredMessage[];
  /** Those with an extra or reactions, so that a sync of changes need not walk the whole history. */
  annotated: Set<StoredMessage>;
  extraVersion: number;
  reactionSeq: number;
}

const FIRST_ID = 1_000_001;

const emptyRoomLog = (): RoomLog => ({ messages: [], annotated: new Set(), extraVersion: 0, reactionSeq: 0 });

/** The messages of all rooms, indexed so that no operation grows with the length of a history. */
export class MessageLog {
  readonly #rooms = new Map<string, RoomLog>();
  readonly #byId = new Map<string, StoredMessage>();
  readonly #byClientMsgNo = new Map<string, StoredMessage>();
  readonly #byStreamNo = new Map<string, StoredMessage>();
  readonly #write: (message: StoredMessage) => void;
  #nextId = FIRST_ID;

  /** `write` makes a new or changed message durable; if it throws, a new message is not stored. */
  constructor(write: (message: StoredMessage) => void = () => {}) {
    this.#write = write;
  }

  roomKeys(): Iterable<string> {
    return this.#rooms.keys();
  }

  room(key: string): Readonly<RoomLog> {
    return this.#rooms.get(key) ?? emptyRoomLog();
  }

  find(id: string): StoredMessage | undefined {
    return this.#byId.get(id);
  }

  findSent(roomKey: string, fromUid: string, clientMsgNo: string): StoredMessage | undefined {
    return this.#byClientMsgNo.get(senderKey(roomKey, fromUid, clientMsgNo));
  }

  findStream(roomKey: string, fromUid: string, streamNo: string): StoredMessage | undefined {
    return this.#byStreamNo.get(senderKey(roomKey, fromUid, streamNo));
  }

  takeId(): string {
    return String(this.#nextId++);
  }

  append(draft: Omit<StoredMessage, 'id' | 'seq'>): StoredMessage {
    const message = { id: this.takeId(), seq: this.room(draft.roomKey).messages.length + 1, ...draft };
    this.#write(message);
    this.restore(message);
    return message;
  }

  /** To be called after a message was changed in place. */
  update(message: StoredMessage): void {
    this.#write(message);
    this.restore(message);
  }

  /** Enters a message that is already durable. A later state of a message takes the place of an earlier one. */
  restore(message: StoredMessage): void {
    const { roomKey, fromUid } = message;
    const room = this.#rooms.get(roomKey) ?? emptyRoomLog();
    if (!(message.seq >= 1 && message.seq <= room.messages.length + 1)) {
      throw new Error(`message ${message.id} leaves a hole in its sequence`);
    }
    this.#rooms.set(roomKey, room);

    const earlier = room.messages[message.seq - 1];
    if (earlier) room.annotated.delete(earlier);
    room.messages[message.seq - 1] = message;
    if (message.extra || message.reactions) room.annotated.add(message);
    room.extraVersion = Math.max(room.extraVersion, message.extra?.version ?? 0);
    for (const { seq } of message.reactions ?? []) room.reactionSeq = Math.max(room.reactionSeq, seq);

    this.#byId.set(message.id, message);
    this.#byClientMsgNo.set(senderKey(roomKey, fromUid, message.clientMsgNo), message);
    if (message.stream) this.#byStreamNo.set(senderKey(roomKey, fromUid, message.stream.no), message);
    this.#nextId = Math.max(this.#nextId, Number(message.id) + 1);
  }
}

function senderKey(roomKey: string, fromUid: string, number: string): string {
  return `${roomKey} ${fromUid} ${number}`;
}
