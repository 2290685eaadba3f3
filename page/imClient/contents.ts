import { isJsonObject, type JsonObject, type SenderSpaceFields } from './frames';

/** The content types that the IM client knows by itself. The application registers the others. */
export const BuiltInContentType = {
  unknown: 0,
  text: 1,
  image: 2,
  signalMessage: 97,
  encrypted: 98,
  rtcData: 9994,
} as const;

/** A span of the message text, counted in UTF-16 code units. */
export interface MentionEntity {
  uid: string;
  offset: number;
  length: number;
}

export interface Mention {
  all?: boolean;
  uids?: string[];
  entities?: MentionEntity[];
  humans?: boolean;
  ais?: boolean;
}

/** The quoted message of a reply. */
export interface Reply extends SenderSpaceFields {
  messageID: string;
  messageSeq: number;
  fromUID: string;
  fromName: string;
  content?: MessageContent;
  /** Of an own message that the server hadn't stored when it was quoted. The reply waits until it has. */
  clientMsgNo?: string;
}

export type ReplyDecoder = (json: JsonObject) => Reply;

/**
 * What a message says. A subclass gives `contentType`, `encodeJSON` and `decodeJSON`; without them the content
 * goes out again as it came in. Subclasses keep no `#private` fields: sending derives a view from the object.
 */
export class MessageContent {
  /** The JSON as it was received, with the fields that no class reads. A content made here has none. */
  declare contentObj?: JsonObject;
  mention?: Mention;
  reply?: Reply;
  visibles?: string[];
  invisibles?: string[];

  get contentType(): number {
    return payloadType(this.contentObj);
  }

  /** The one line that stands for the message in lists and quotes. */
  get conversationDigest(): string {
    return '';
  }

  encodeJSON(): JsonObject {
    return { ...this.contentObj };
  }

  decodeJSON(_json: JsonObject): void {}

  /** The whole payload: the class's own fields and those that every content has. */
  encodePayload(): JsonObject {
    const payload: JsonObject = { ...this.encodeJSON(), type: this.contentType };
    if (this.mention) payload.mention = encodeMention(this.mention);
    if (this.reply) payload.reply = encodeReply(this.reply);
    if (this.visibles) payload.visibles = this.visibles;
    if (this.invisibles) payload.invisibles = this.invisibles;
    return payload;
  }

  /** A quoted message may be of any type, so it is read only with the registry's `decodeReply`. */
  decodePayload(payload: JsonObject, decodeReply?: ReplyDecoder): void {
    this.contentObj = payload;
    this.mention = decodeMention(payload.mention);
    this.reply = isJsonObject(payload.reply) ? decodeReply?.(payload.reply) : undefined;
    this.visibles = textsOf(payload.visibles);
    this.invisibles = textsOf(payload.invisibles);
    this.decodeJSON(payload);
  }

  encode(): Uint8Array {
    return new TextEncoder().encode(JSON.stringify(this.encodePayload()));
  }

  decode(bytes: Uint8Array, decodeReply?: ReplyDecoder): void {
    const payload: unknown = JSON.parse(new TextDecoder().decode(bytes));
    if (!isJsonObject(payload)) throw new TypeError('A message payload is a JSON object');
    this.decodePayload(payload, decodeReply);
  }
}

export class PlainTextContent extends MessageContent {
  text: string;
  /** What was written, once `text` has had prohibited words masked. It is what goes out. */
  declare unmaskedText?: string;

  constructor(text = '') {
    super();
    this.text = text;
  }

  override get contentType(): number {
    return BuiltInContentType.text;
  }

  override get conversationDigest(): string {
    return this.text;
  }

  override encodeJSON(): JsonObject {
    return { content: this.unmaskedText ?? this.text };
  }

  override decodeJSON(json: JsonObject): void {
    this.text = textOf(json.content);
  }
}

/** The base of all media: the message waits until its upload task has succeeded. */
export class UploadContent extends MessageContent {
  file?: File;
  /** Without the dot. */
  extension = '';
  url = '';
  remoteUrl = '';

  /** Such a content is forwarded without an upload. */
  get isStored(): boolean {
    return this.remoteUrl !== '';
  }

  override decodePayload(payload: JsonObject, decodeReply?: ReplyDecoder): void {
    this.url = textOf(payload.url);
    this.remoteUrl = this.url;
    super.decodePayload(payload, decodeReply);
  }
}

/** Members can send a notice too, and its length multiplied by that of a name could exceed any memory. */
const MAX_NOTICE_LENGTH = 20_000;
const MAX_NOTICE_NAME_LENGTH = 200;

/** A system notice: a sentence whose placeholders "{0}", "{1}"... stand for the people in `extra`. */
export class NoticeContent extends MessageContent {
  get displayText(): string {
    const extra = this.contentObj?.extra;
    const sentence = textOf(this.contentObj?.content).slice(0, MAX_NOTICE_LENGTH);
    return sentence.replace(/\{(\d+)\}/g, (placeholder, index: string) => {
      const person: unknown = Array.isArray(extra) ? extra[Number(index)] : undefined;
      return isJsonObject(person) ? textOf(person.name).slice(0, MAX_NOTICE_NAME_LENGTH) : placeholder;
    });
  }

  override get conversationDigest(): string {
    return this.displayText;
  }
}

/** Made from command frames only: no registry ever decodes a payload into one. */
export class CommandContent extends MessageContent {
  readonly cmd: string;
  readonly param: JsonObject;

  constructor(cmd: string, param: JsonObject = {}) {
    super();
    this.cmd = cmd;
    this.param = param;
  }
}

/** Stands for a payload whose type has no class, or that its class could not read. */
export class UnknownContent extends MessageContent {
  override get contentType(): number {
    return BuiltInContentType.unknown;
  }

  get realContentType(): number {
    return payloadType(this.contentObj);
  }

  override encodePayload(): JsonObject {
    return { ...super.encodePayload(), type: this.realContentType };
  }
}

export function payloadType(payload: JsonObject | undefined): number {
  return typeof payload?.type === 'number' ? payload.type : BuiltInContentType.unknown;
}

/** A text field of a payload. Payloads come from other people, so anything else counts as empty. */
export function textOf(value: unknown): string {
  return typeof value === 'string' ? value : '';
}

const MAX_NAME_LENGTH = 1000;

/** Of a person, a file or whatever else is shown in one line. A line of megabytes would hold up the page. */
export function nameOf(value: unknown): string {
  return textOf(value).slice(0, MAX_NAME_LENGTH);
}

export function finiteNumberOf(value: unknown): number | undefined {
  return typeof value === 'number' && Number.isFinite(value) ? value : undefined;
}

function textsOf(value: unknown): string[] | undefined {
  return Array.isArray(value) ? value.filter((item) => typeof item === 'string') : undefined;
}

function isMentionEntity(value: unknown): value is MentionEntity {
  return (
    isJsonObject(value) &&
    typeof value.uid === 'string' &&
    Number.isFinite(value.offset) &&
    Number.isFinite(value.length)
  );
}

/** Reads the wire form of a mention. A field that the JSON lacks stays absent. */
export function decodeMention(json: unknown): Mention | undefined {
  if (!isJsonObject(json)) return undefined;
  const flag = (value: unknown) => (value === undefined ? undefined : value === 1 || value === true);
  return {
    all: flag(json.all),
    uids: textsOf(json.uids),
    entities: Array.isArray(json.entities) ? json.entities.filter(isMentionEntity) : undefined,
    humans: flag(json.humans),
    ais: flag(json.ais),
  };
}

function encodeMention({ all, uids, entities, humans, ais }: Mention): JsonObject {
  return {
    all: all ? 1 : 0,
    ...(uids && { uids }),
    ...(entities?.length && { entities }),
    ...(humans && { humans: 1 }),
    ...(ais && { ais: 1 }),
  };
}

function encodeReply(reply: Reply): JsonObject {
  // Only one level is quoted; otherwise a long exchange of replies would carry its whole history in each message.
  const { reply: _quotedInTurn, ...payload } = reply.content?.encodePayload() ?? {};
  return {
    message_id: reply.messageID,
    message_seq: reply.messageSeq,
    from_uid: reply.fromUID,
    from_name: reply.fromName,
    ...(reply.content && { payload }),
    ...senderSpaceFieldsOf(reply),
  };
}

/** The sender space fields that a record really has; absent and null ones are left out. */
export function senderSpaceFieldsOf(source: { [Field in keyof SenderSpaceFields]?: unknown }): SenderSpaceFields {
  const fields: SenderSpaceFields = {};
  if (source.from_is_external != null) fields.from_is_external = source.from_is_external === 1 ? 1 : 0;
  for (const name of ['from_source_space_name', 'from_home_space_id', 'from_home_space_name'] as const) {
    const value = source[name];
    if (typeof value === 'string') fields[name] = nameOf(value);
  }
  return fields;
}
