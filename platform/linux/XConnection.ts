/*
 * Talks to a local X server over its Unix socket. `open` finds the cookie, connects and exchanges
 * greetings, which fills `root` and `keycodes`; requests may follow after that. The server numbers
 * requests by counting them, so `#sequence` must count along exactly, and it is the key by which
 * `#dispatch` finds the promise that a reply or error belongs to. Key presses belong to no request
 * and go out as events.
 */
import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { connect, type Socket } from 'node:net';
import { homedir, hostname } from 'node:os';
import { join } from 'node:path';
import { Emitter } from '../common/Emitter';

const AUTH_SCHEME = 'MIT-MAGIC-COOKIE-1';
const ANY_HOST = 0xffff;
const PACKET_BYTES = 32;
/**
 * The first byte of a packet tells its kind. Kinds other than these are read and dropped.
 */
const Packet = { error: 0, reply: 1, keyPress: 2 } as const;
const GET_INPUT_FOCUS = 43;
const QUERY_EXTENSION = 98;

/**
 * The protocol counts in units of 4 bytes. A body of 5 bytes grows to ceil(5 / 4) * 4 = 8, and
 * `concat` fills the rest with zeros.
 */
const padded = (bytes: Buffer) => Buffer.concat([bytes], Math.ceil(bytes.length / 4) * 4);

/** Numbers of 32 bits, in the byte order that this connection announces. */
export function words(...values: number[]): Buffer {
  const bytes = Buffer.alloc(values.length * 4);
  // `>>> 0` turns a negative number into its unsigned form, -1 into 0xffffffff. `writeUInt32LE`
  // would throw on it otherwise, and `pair` yields negatives once its second number reaches
  // 0x8000.
  for (const [index, value] of values.entries()) bytes.writeUInt32LE(value >>> 0, index * 4);
  return bytes;
}

/** Two numbers of 16 bits as one of 32. */
export const pair = (first: number, second: number) => first | (second << 16);

/** The wire of the X protocol: requests out; replies, errors and key presses in. Local displays only. */
export class XConnection extends Emitter<{ keyPress: [keycode: number, modifiers: number] }> {
  root = 0;
  keycodes = { first: 0, count: 0 };
  readonly #socket: Socket;
  readonly #awaited = new Map<number, { resolve(reply: Buffer): void; reject(error: Error): void }>();
  /** The server's greeting counts as the reply to request 0. */
  #sequence = 0;
  /**
   * The first part of a packet whose rest has not arrived yet. It has already been taken from the
   * socket and can't be read from there again.
   */
  #head: Buffer | undefined;

  static async open(display: string): Promise<XConnection> {
    // `:0.1` and `unix:0` both give display 0. A name with another host before the colon is
    // refused.
    const number = /^(?:unix)?:(\d+)/.exec(display)?.[1];
    if (!number) throw new Error(`${display} is not a local display`);
    const cookie = await readCookie(number);
    const socket = connect(`/tmp/.X11-unix/X${number}`);
    await once(socket, 'connect');
    const connection = new XConnection(socket);
    await connection.#greet(cookie);
    return connection;
  }

  private constructor(socket: Socket) {
    super();
    this.#socket = socket;
    // `readable` leaves the bytes in the socket until `#read` asks for an exact number of them.
    socket.on('readable', () => this.#read()).on('error', () => {});
    socket.once('close', () => {
      for (const { reject } of this.#awaited.values()) reject(new Error('The X server has gone'));
    });
  }

  /** A request that has a reply. */
  ask(opcode: number, detail: number, ...parts: Buffer[]): Promise<Buffer> {
    const body = padded(Buffer.concat(parts));
    // Packets carry just the low 16 bits of the count, so 65535 is followed by 0.
    this.#sequence = (this.#sequence + 1) & 0xffff;
    // The header holds the opcode, the detail and the length in words, itself included. Asking for
    // the extension `XTEST` has 4 + 5 = 9 bytes of body, padded to 12, so the length is 1 + 12 / 4
    // = 4.
    return this.#exchange(Buffer.concat([words(pair(opcode | (detail << 8), 1 + body.length / 4)), body]));
  }

  /** A request without a reply. It has worked when the one behind it is answered and no error came first. */
  async tell(opcode: number, detail: number, ...parts: Buffer[]): Promise<void> {
    const failure = this.ask(opcode, detail, ...parts);
    // Has to be read before the next `ask` moves the number on.
    const sequence = this.#sequence;
    // The server answers in order, so an error of the first request arrives before the reply to
    // the second and wins the race. Success brings no packet for the first request, so its entry
    // must be removed here, or it would still be there when the number comes round again.
    await Promise.race([failure, this.ask(GET_INPUT_FOCUS, 0)]).finally(() => this.#awaited.delete(sequence));
  }

  /** The opcode under which the server takes an extension's requests. */
  async opcodeOf(extension: string): Promise<number> {
    const reply = await this.ask(QUERY_EXTENSION, 0, words(extension.length), Buffer.from(extension));
    return reply.readUInt8(9);
  }

  #exchange(request: Buffer): Promise<Buffer> {
    return new Promise((resolve, reject) => {
      // Thrown inside the executor, this becomes a rejection. After the socket has closed nobody
      // would settle a new entry.
      if (this.#socket.destroyed) throw new Error('The X server has gone');
      this.#awaited.set(this.#sequence, { resolve, reject });
      this.#socket.write(request);
    });
  }

  async #greet(cookie: Buffer): Promise<void> {
    const scheme = Buffer.from(cookie.length > 0 ? AUTH_SCHEME : '');
    // The low byte 0x6c is the letter `l`, which announces little-endian numbers. Protocol version
    // 11.0 and the lengths of scheme and cookie follow.
    const littleEndianVersion11 = words(pair(0x6c, 11), pair(0, scheme.length), pair(cookie.length, 0));
    const setup = await this.#exchange(Buffer.concat([littleEndianVersion11, padded(scheme), padded(cookie)]));
    const vendorBytes = Math.ceil(setup.readUInt16LE(24) / 4) * 4;
    // The screens come after 40 fixed bytes, the padded vendor name and 8 bytes for each pixel
    // format. A vendor name of 20 bytes and 7 formats give 40 + 20 + 56 = 116.
    const firstScreen = 40 + vendorBytes + 8 * setup.readUInt8(29);
    // Also switches `#read` from the greeting to ordinary packets. `open` waits for this before it
    // hands out the connection, so no request can go out earlier.
    this.root = setup.readUInt32LE(firstScreen);
    // The server names the first and the last keycode, both included: 8 and 255 make 255 - 8 + 1 =
    // 248.
    this.keycodes = { first: setup.readUInt8(34), count: setup.readUInt8(35) - setup.readUInt8(34) + 1 };
  }

  #read(): void {
    for (;;) {
      const isGreeting = this.root === 0;
      const head: Buffer | null = this.#head ?? this.#socket.read(isGreeting ? 8 : PACKET_BYTES);
      if (!head || head.length < 8) return;
      this.#head = head;
      // The greeting has its length in bytes 6 and 7 after a head of 8 bytes, a reply in bytes 4
      // to 7 after a head of 32. Errors and key presses end with their 32 bytes.
      const restWords = isGreeting ? head.readUInt16LE(6) : head[0] === Packet.reply ? head.readUInt32LE(4) : 0;
      const rest: Buffer | null = restWords > 0 ? this.#socket.read(restWords * 4) : Buffer.alloc(0);
      // The rest is still on its way. The stored head lets the next `readable` continue here.
      if (!rest) return;
      this.#head = undefined;
      // A successful greeting starts with 1 like a reply, so `#dispatch` settles it as request 0.
      this.#dispatch(Buffer.concat([head, rest]), isGreeting ? 0 : head.readUInt16LE(2));
    }
  }

  #dispatch(packet: Buffer, sequence: number): void {
    const kind = packet.readUInt8(0);
    if (kind === Packet.keyPress) this.emit('keyPress', packet.readUInt8(1), packet.readUInt16LE(28));
    if (kind !== Packet.reply && kind !== Packet.error) return;
    const request = this.#awaited.get(sequence);
    this.#awaited.delete(sequence);
    if (kind === Packet.reply) request?.resolve(packet);
    else request?.reject(new Error(`The X server refused with error ${packet[1]}`));
  }
}

/** The secret by which every program of the user's session is let in to its display. Empty when there is none. */
async function readCookie(displayNumber: string): Promise<Buffer> {
  const file = await readFile(process.env.XAUTHORITY || join(homedir(), '.Xauthority')).catch(() => Buffer.alloc(0));
  let offset = 0;
  // Each field is a big-endian length of 2 bytes followed by that many bytes. With a length of 4
  // the offset moves on by 6.
  function field(): Buffer {
    const start = offset + 2;
    offset = start + file.readUInt16BE(offset);
    return file.subarray(start, offset);
  }
  while (offset < file.length) {
    const family = file.readUInt16BE(offset);
    offset += 2;
    // The calls run from left to right, in the order of the file. All four are needed even for an
    // entry that doesn't fit, as they move the offset to the next one.
    const [host, number, scheme, cookie] = [String(field()), String(field()), String(field()), field()];
    const isThisMachine = family === ANY_HOST || host === hostname();
    // An entry with an empty display number fits any display. The first fitting entry wins.
    if (isThisMachine && scheme === AUTH_SCHEME && (number === displayNumber || number === '')) return cookie;
  }
  return Buffer.alloc(0);
}
