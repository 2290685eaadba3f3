import {
  BuiltInContentType,
  MessageContent,
  NoticeContent,
  nameOf,
  PlainTextContent,
  payloadType,
  type ReplyDecoder,
  textOf,
  UnknownContent,
} from './contents';
import { isJsonObject } from './frames';

export type ContentFactory = () => MessageContent;

export function isSystemContentType(type: number): boolean {
  return type >= 1000 && type <= 2000;
}

/** Knows the class of each content type and turns payloads into contents. */
export class ContentRegistry {
  readonly #factories = new Map<number, ContentFactory>([
    [BuiltInContentType.text, () => new PlainTextContent()],
    // Nothing in these can be read, but they are told from unknown content by their type.
    [BuiltInContentType.signalMessage, () => new MessageContent()],
    [BuiltInContentType.encrypted, () => new MessageContent()],
    [BuiltInContentType.rtcData, () => new MessageContent()],
  ]);

  /** Replaceable, for an application that keeps more of a quoted message. */
  decodeReply: ReplyDecoder = (json) => ({
    messageID: typeof json.message_id === 'number' ? String(json.message_id) : textOf(json.message_id),
    messageSeq: typeof json.message_seq === 'number' ? json.message_seq : 0,
    fromUID: nameOf(json.from_uid),
    fromName: nameOf(json.from_name),
    content: json.payload === undefined ? undefined : this.#decode(json.payload),
  });

  register(type: number, factory: ContentFactory): void {
    this.#factories.set(type, factory);
  }

  #create(type: number): MessageContent {
    return this.#factories.get(type)?.() ?? (isSystemContentType(type) ? new NoticeContent() : new UnknownContent());
  }

  /** Never throws: one bad payload must not cost a page of messages or the connection. */
  decode(payload: unknown): MessageContent {
    return this.#decode(payload, this.decodeReply);
  }

  #decode(payload: unknown, decodeReply?: ReplyDecoder): MessageContent {
    if (!isJsonObject(payload)) return new UnknownContent();
    try {
      const type = payloadType(payload);
      // The negative types are the client's own rows, such as day markers; nobody's message may pose as one.
      const content = type < 0 ? new UnknownContent() : this.#create(type);
      content.decodePayload(payload, decodeReply);
      return content;
    } catch (error) {
      console.warn(`[im] unreadable content of type ${payloadType(payload)}`, error);
      const unknown = new UnknownContent();
      unknown.contentObj = payload;
      return unknown;
    }
  }
}
