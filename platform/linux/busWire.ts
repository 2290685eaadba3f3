/** The messages of the desktop's message bus (D-Bus), with the types that the notification service uses. */

export const MessageKind = { call: 1, reply: 2, error: 3, signal: 4 } as const;

/** The header's fields, each at the index of its code, with its type. */
const FIELDS = [
  undefined,
  ['path', 'o'],
  ['interface', 's'],
  ['member', 's'],
  ['errorName', 's'],
  ['replySerial', 'u'],
  ['destination', 's'],
  ['sender', 's'],
  ['signature', 'g'],
] as const;

/** In `body`, structures and dictionary entries are lists, and a variant is the pair of its type and its value. */
export interface BusMessage {
  kind: number;
  serial: number;
  path?: string;
  interface?: string;
  member?: string;
  errorName?: string;
  replySerial?: number;
  destination?: string;
  sender?: string;
  signature?: string;
  body: unknown[];
}

type Variant = [type: string, value: unknown];

const HEADER = 'yyyyuua(yv)';
const FIXED_HEADER_BYTES = 16;
const LITTLE_ENDIAN = 0x6c;

const aligned = (offset: number, boundary: number) => Math.ceil(offset / boundary) * boundary;

function alignmentOf(type: string): number {
  if (/^[({]/.test(type)) return 8;
  return /^[ygv]/.test(type) ? 1 : 4;
}

/** The whole types of a signature, such as "s", "as" and "a{sv}". Structures don't nest here. */
function typesOf(signature: string): string[] {
  return signature.match(/a*(?:\(.*?\)|\{.*?\}|\w)/g) ?? [];
}

function marshal(signature: string, values: unknown[]): Buffer {
  let bytes = Buffer.alloc(0);
  const append = (...parts: Buffer[]) => {
    bytes = Buffer.concat([bytes, ...parts]);
  };
  const align = (type: string) => append(Buffer.alloc(aligned(bytes.length, alignmentOf(type)) - bytes.length));

  function putAll(types: string, items: unknown[]): void {
    for (const [index, type] of typesOf(types).entries()) put(type, items[index]);
  }

  function put(type: string, value: unknown): void {
    align(type);
    if (type === 'y') {
      append(Buffer.of(Number(value)));
    } else if ('biu'.includes(type)) {
      append(Buffer.alloc(4));
      bytes.writeUInt32LE(Number(value) >>> 0, bytes.length - 4);
    } else if ('sog'.includes(type)) {
      // The bus hangs up on a text with a zero byte in it.
      const text = Buffer.from(String(value).replaceAll('\0', ''));
      put(type === 'g' ? 'y' : 'u', text.length);
      append(text, Buffer.of(0));
    } else if (type === 'v') {
      putAll(`g${(value as Variant)[0]}`, value as Variant);
    } else if (type.startsWith('a')) {
      const lengthAt = bytes.length;
      put('u', 0);
      align(type.slice(1));
      const start = bytes.length;
      for (const item of value as unknown[]) put(type.slice(1), item);
      bytes.writeUInt32LE(bytes.length - start, lengthAt);
    } else {
      putAll(type.slice(1, -1), value as unknown[]);
    }
  }

  putAll(signature, values);
  return bytes;
}

/** A message comes in the byte order of its sender, which its first byte names. */
function numberAt(message: Buffer, offset: number): number {
  return message[0] === LITTLE_ENDIAN ? message.readUInt32LE(offset) : message.readUInt32BE(offset);
}

function unmarshal(signature: string, message: Buffer, start: number): unknown[] {
  let offset = start;

  /** Moves past so many bytes, and tells where they begin. */
  function skip(length: number): number {
    offset += length;
    return offset - length;
  }

  function take(type: string): unknown {
    offset = aligned(offset, alignmentOf(type));
    if (type === 'y') return message.readUInt8(skip(1));
    if (type === 'u') return numberAt(message, skip(4));
    if (type === 'i') return numberAt(message, skip(4)) | 0;
    if (type === 'b') return numberAt(message, skip(4)) === 1;
    if ('sog'.includes(type)) {
      const first = skip(Number(take(type === 'g' ? 'y' : 'u')) + 1);
      return message.toString('utf8', first, offset - 1);
    }
    if (type === 'v') {
      const inner = String(take('g'));
      return [inner, take(inner)];
    }
    if (/^[({]/.test(type)) return typesOf(type.slice(1, -1)).map(take);
    if (!type.startsWith('a')) throw new Error(`The type "${type}" is not known here`);

    const length = Number(take('u'));
    offset = aligned(offset, alignmentOf(type.slice(1)));
    const items: unknown[] = [];
    for (const end = offset + length; offset < end; ) items.push(take(type.slice(1)));
    return items;
  }

  return typesOf(signature).map(take);
}

export function encodeMessage(message: BusMessage): Buffer {
  const body = marshal(message.signature ?? '', message.body);
  const fields = FIELDS.flatMap((field, code) =>
    field && message[field[0]] ? [[code, [field[1], message[field[0]]]]] : [],
  );
  const header = marshal(HEADER, [LITTLE_ENDIAN, message.kind, 0, 1, body.length, message.serial, fields]);
  return Buffer.concat([Buffer.concat([header], aligned(header.length, 8)), body]);
}

const bodyStart = (message: Buffer) => aligned(FIXED_HEADER_BYTES + numberAt(message, 12), 8);

/** How many of the bytes belong to the first message. Undefined until it is whole. */
export function messageLength(bytes: Buffer): number | undefined {
  if (bytes.length < FIXED_HEADER_BYTES) return undefined;
  const length = bodyStart(bytes) + numberAt(bytes, 4);
  return length <= bytes.length ? length : undefined;
}

export function decodeMessage(bytes: Buffer): BusMessage {
  const [, kind, , , , serial, fields] = unmarshal(HEADER, bytes, 0);
  const named = (fields as [number, Variant][]).map(([code, [, value]]) => [FIELDS[code]?.[0] ?? code, value]);
  const header: Omit<BusMessage, 'body'> = { kind, serial, ...Object.fromEntries(named) };
  return { ...header, body: unmarshal(header.signature ?? '', bytes, bodyStart(bytes)) };
}
