// What crosses the border to an embedding host, checked strictly in both directions.
import type { PreviewFile } from '@/messages/files/previewFile';

/**
 * Points to one attachment of one message. The message ID is a string, because a JavaScript number
 * loses digits beyond 2^53 - 1.
 */
export interface MessageAttachmentLocator {
  kind: 'message-attachment';
  channelId: string;
  channelType: number;
  messageId: string;
  messageSeq: number;
  attachmentIndex: number;
}

export interface Bounds {
  x: number;
  y: number;
  width: number;
  height: number;
}

interface Notice {
  version: 1;
  requestId: string;
}

export interface HostPreviewLayout extends Notice {
  visible: boolean;
  /** In pixels of the viewport; all 0 while it isn't visible. */
  bounds: Bounds;
}

/**
 * The placeholder reacts to the phase "error" alone and goes on loading in any other.
 */
export interface HostPreviewState {
  requestId: string;
  phase: string;
  error?: string;
}

type AttachmentPreviewRequest = Notice & { locator: MessageAttachmentLocator };

/**
 * What an embedding host implements. Its answers are unknown until `parseAttachmentPreviewResult`
 * has checked them. The two optional methods belong together: if either is absent, no request is
 * made in place.
 */
export interface FilePreviewHost {
  openFilePreview(request: AttachmentPreviewRequest): Promise<unknown>;
  /** The host draws over the page's placeholder. */
  openFilePreviewInPlace?(request: AttachmentPreviewRequest): Promise<unknown>;
  setFilePreviewLayout?(layout: HostPreviewLayout): unknown;
  cancelFilePreview(notice: Notice): unknown;
}

const LOCATOR_FIELDS = ['kind', 'channelId', 'channelType', 'messageId', 'messageSeq', 'attachmentIndex'];
const CHANNEL_TYPES = [1, 2, 5];
const STATUSES = ['accepted', 'unsupported', 'cancelled'] as const;
/**
 * A bigint, since a plain number would round this to 2^63 and the comparison would let that value
 * through.
 */
const MAX_MESSAGE_ID = 2n ** 63n - 1n;

/**
 * Throws at the first rule that is broken and otherwise returns a new object. `exactRecord` has to
 * come first, because the lines after it rely on plain fields that read the same each time.
 */
export function parseMessageAttachmentLocator(value: unknown): MessageAttachmentLocator {
  const record = exactRecord(value, LOCATOR_FIELDS);
  // Yields undefined for an unlisted type. As 0 is not listed, the falsy test below means just
  // that.
  const channelType = CHANNEL_TYPES.find((type) => type === record.channelType);
  if (record.kind !== 'message-attachment' || !channelType) throw new Error('Unsupported attachment source');
  const messageId = identifier(record.messageId, 19);
  // Zero, signs and leading zeros are refused, so an ID has one spelling. The pattern must precede
  // `BigInt`, which throws an error of its own on other text. The length isn't enough, as
  // 9223372036854775808 has 19 digits too.
  if (!/^[1-9]\d*$/.test(messageId) || BigInt(messageId) > MAX_MESSAGE_ID) {
    throw new Error('Invalid attachment message ID');
  }
  return {
    kind: record.kind,
    channelId: identifier(record.channelId, 256),
    channelType,
    messageId,
    messageSeq: wholeNumber(record.messageSeq, 1, 2 ** 32 - 1),
    attachmentIndex: wholeNumber(record.attachmentIndex, 0, 4095),
  };
}

/**
 * A surplus field is refused like an unknown status, and the takeover makes the outcome "error" of
 * either.
 */
export function parseAttachmentPreviewResult(value: unknown): { status: (typeof STATUSES)[number] } {
  const record = exactRecord(value, ['status']);
  const status = STATUSES.find((known) => known === record.status);
  if (!status) throw new Error('Invalid attachment response');
  return { status };
}

/**
 * Makes undefined of a refusal, so that a file without a complete source is merely not forwarded.
 */
export function locatorOf(file: PreviewFile): MessageAttachmentLocator | undefined {
  const { sourceChannelId: channelId, sourceChannelType: channelType, messageId, messageSeq, attachmentIndex } = file;
  try {
    const kind = 'message-attachment';
    return parseMessageAttachmentLocator({ kind, channelId, channelType, messageId, messageSeq, attachmentIndex });
  } catch {
    return undefined;
  }
}

/** A getter could answer the check with one value and its user with another. */
function exactRecord(value: unknown, fields: readonly PropertyKey[]): Record<string, unknown> {
  if (typeof value !== 'object' || !value || Array.isArray(value)) throw new Error('Invalid attachment request');
  // Admits object literals and objects without a prototype. An object from another frame fails,
  // since its `Object.prototype` is a different one.
  if (![Object.prototype, null].includes(Object.getPrototypeOf(value))) throw new Error('Invalid attachment record');
  if (!fields.every((field) => Object.hasOwn(value, field))) throw new Error('Missing attachment field');
  const isPlain = (key: PropertyKey) => 'value' in (Object.getOwnPropertyDescriptor(value, key) ?? {});
  // `Reflect.ownKeys` also finds symbols and keys that aren't enumerable, which `Object.keys`
  // would pass over.
  if (!Reflect.ownKeys(value).every((key) => fields.includes(key) && isPlain(key))) {
    throw new Error('Unexpected attachment field');
  }
  return value as Record<string, unknown>;
}

function identifier(value: unknown, maxLength: number): string {
  // Blanks at either end are refused and not trimmed, so the ID that is passed on is exactly the
  // one received.
  const isValid = typeof value === 'string' && value !== '' && value.length <= maxLength && value === value.trim();
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what it refuses
  if (!isValid || /[\u0000-\u001f\u007f]/.test(value)) throw new Error('Invalid attachment identifier');
  return value;
}

/**
 * Both ends of the range are allowed; NaN, infinities and fractions fail `isInteger`.
 */
function wholeNumber(value: unknown, min: number, max: number): number {
  if (typeof value === 'number' && Number.isInteger(value) && value >= min && value <= max) return value;
  throw new Error('Invalid attachment index');
}
