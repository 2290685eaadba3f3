/*
 * Speaks with the session's message bus over its Unix socket. `open` logs in with text lines, and
 * after that the same socket carries binary messages. `call` gives each request a serial number
 * and stores a function under it, which a reply, the time limit or the end of the connection
 * settles. `#read` cuts the incoming bytes into messages and leads them to that function or to the
 * `signal` listeners.
 */
import { once } from 'node:events';
import { connect, type Socket } from 'node:net';
import { join } from 'node:path';
import { Emitter } from '../common/Emitter';
import { type BusMessage, decodeMessage, encodeMessage, MessageKind, messageLength } from './busWire';

export interface BusService {
  name: string;
  path: string;
  /** By default it has the service's name. */
  interface?: string;
}

const BUS: BusService = { name: 'org.freedesktop.DBus', path: '/org/freedesktop/DBus' };
const REPLY_WAIT_MS = 5000;

/** A connection to the message bus of the user's desktop session: calls out, replies and signals in. */
export class SessionBus extends Emitter<{ signal: [BusMessage]; closed: [] }> {
  readonly #socket: Socket;
  /**
   * A message that can't be decoded, or that has no reply serial, is looked up under undefined.
   * Nothing is stored there, so it is dropped.
   */
  readonly #awaited = new Map<number | undefined, (reply?: BusMessage) => void>();
  #lastSerial = 0;
  #unread = Buffer.alloc(0);

  static async open(): Promise<SessionBus> {
    // An `error` event without a listener would end the process. While the login waits, `once`
    // still rejects on such an error.
    const socket = connect(socketPath()).on('error', () => {});
    try {
      // The bus asks the system who is calling; the user id only has to agree with that.
      socket.write(`\0AUTH EXTERNAL ${Buffer.from(String(process.getuid?.())).toString('hex')}\r\n`);
      const [answer] = await once(socket, 'data', { signal: AbortSignal.timeout(REPLY_WAIT_MS) });
      if (!String(answer).startsWith('OK ')) throw new Error('The session bus refused the connection');
      socket.write('BEGIN\r\n');
      // The constructor starts reading binary messages, so it must come after the bus has answered
      // in text.
      const bus = new SessionBus(socket);
      // The bus expects `Hello` as the first call of a connection and serves no other before it.
      await bus.call(BUS, 'Hello');
      return bus;
    } catch (error) {
      socket.destroy();
      throw error;
    }
  }

  private constructor(socket: Socket) {
    super();
    this.#socket = socket;
    socket.on('data', (chunk: Buffer) => this.#read(chunk));
    socket.once('close', () => {
      // Each `settle` deletes its own entry, which a Map allows during iteration. Without a reply
      // the calls are rejected at once instead of waiting for their time limit.
      for (const settle of this.#awaited.values()) settle();
      this.emit('closed');
    });
  }

  call(service: BusService, member: string, signature = '', body: unknown[] = []): Promise<unknown[]> {
    const { name, path, interface: target = name } = service;
    return new Promise((resolve, reject) => {
      const serial = ++this.#lastSerial;
      const settle = (reply?: BusMessage) => {
        clearTimeout(timer);
        this.#awaited.delete(serial);
        // Error replies end up in the rejection together with calls that got no reply at all.
        if (reply?.kind === MessageKind.reply) resolve(reply.body);
        else reject(new Error(`${target}.${member} failed: ${reply?.errorName ?? 'no answer'}`));
      };
      // The timer passes no reply, which gives the message `no answer`. A reply that comes later
      // finds no entry and is ignored.
      const timer = setTimeout(settle, REPLY_WAIT_MS);
      this.#awaited.set(serial, settle);
      const address = { destination: name, interface: target, path, member };
      this.#socket.write(encodeMessage({ kind: MessageKind.call, serial, ...address, signature, body }));
    });
  }

  close(): void {
    this.#socket.destroy();
  }

  /** Asks for the signals that the service sends to everybody. Those meant for this connection come unasked. */
  async listenTo({ name }: BusService): Promise<void> {
    await this.call(BUS, 'AddMatch', 's', [`type='signal',sender='${name}',interface='${name}'`]);
  }

  #read(chunk: Buffer): void {
    // A chunk may end in the middle of a message or hold several. What is left over waits here for
    // the next chunk.
    this.#unread = Buffer.concat([this.#unread, chunk]);
    for (let length = messageLength(this.#unread); length; length = messageLength(this.#unread)) {
      const message = decodeIfKnown(this.#unread);
      // The length is known apart from the decoding, so a message that can't be decoded is still
      // skipped whole and the next one starts at the right byte.
      this.#unread = this.#unread.subarray(length);
      if (message?.kind === MessageKind.signal) this.emit('signal', message);
      else this.#awaited.get(message?.replySerial)?.(message);
    }
  }
}

/** Any program of the session may send to this connection, and with any types. */
function decodeIfKnown(bytes: Buffer): BusMessage | undefined {
  try {
    return decodeMessage(bytes);
  } catch {
    return undefined;
  }
}

function socketPath(): string {
  const { DBUS_SESSION_BUS_ADDRESS = '', XDG_RUNTIME_DIR } = process.env;
  // From `unix:path=/run/user/1000/bus,guid=ab` this takes the kind `path` and the name
  // `/run/user/1000/bus`. Without a match both stay undefined and the usual place in the runtime
  // directory is used.
  const [, kind, name] = /unix:(?:[^;]*,)?(path|abstract)=([^,;]+)/.exec(DBUS_SESSION_BUS_ADDRESS) ?? [];
  // Linux marks an abstract socket, which has no file, by a leading NUL. Special characters in the
  // address are percent-encoded.
  if (name) return (kind === 'abstract' ? '\0' : '') + decodeURIComponent(name);
  if (!XDG_RUNTIME_DIR) throw new Error('The desktop has no session bus');
  return join(XDG_RUNTIME_DIR, 'bus');
}
