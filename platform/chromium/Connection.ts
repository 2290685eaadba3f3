/*
 * Speaks the browser's debugging protocol over a pair of streams and shares them among many
 * sessions. A session passes its commands to the connection, which numbers them and keeps each
 * call until the answer with the same number arrives. Messages without a number are events and go
 * to the session they name. When a target or the whole pipe goes, the open calls of the sessions
 * concerned are rejected before `ended` is emitted, so no caller is left waiting.
 */
import type { Readable, Writable } from 'node:stream';
import { Emitter } from '../common/Emitter';
import type { ProtocolEvents, ResultOf } from './protocol';

/** A message of 100 MiB makes the browser close the pipe. */
const MAX_MESSAGE_LENGTH = 96 * 1024 * 1024;

type SessionEvents = ProtocolEvents & {
  /** The target has gone, or, with `lost`, the whole browser. */
  ended: [cause: 'closed' | 'lost'];
};

type Incoming =
  | { id: number; result?: unknown; error?: { message: string } }
  | { id?: undefined; method: keyof ProtocolEvents; params: never; sessionId?: string };

interface Call {
  method: string;
  sessionId: string | undefined;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/** The commands and events of one target, or of the browser itself. */
export class Session extends Emitter<SessionEvents> {
  readonly #call: (method: string, params: object) => Promise<unknown>;

  constructor(call: (method: string, params: object) => Promise<unknown>) {
    super();
    this.#call = call;
  }

  send<Method extends string>(method: Method, params: object = {}): Promise<ResultOf<Method>> {
    return this.#call(method, params) as Promise<ResultOf<Method>>;
  }

  /** For a command that fails only when its subject has gone, which makes it needless. */
  post(method: string, params: object = {}): void {
    this.#call(method, params).catch(() => {});
  }

  async evaluate<Value>(expression: string): Promise<Value> {
    // A promise in the page is awaited there, and the result comes back as a plain value instead
    // of a handle.
    const options = { expression, awaitPromise: true, returnByValue: true };
    const { result, exceptionDetails } = await this.send('Runtime.evaluate', options);
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value as Value;
  }
}

/** The browser's debugging pipe: JSON messages, each ended by a zero byte. */
export class Connection {
  readonly root: Session;
  readonly #output: Writable;
  /**
   * The key `undefined` stands for the browser itself, whose messages carry no session id.
   */
  readonly #sessions = new Map<string | undefined, Session>();
  readonly #calls = new Map<number, Call>();
  #lastId = 0;
  #unfinished: Buffer[] = [];

  constructor(output: Writable, input: Readable) {
    this.#output = output;
    this.root = this.session(undefined);
    const lose = () => {
      // Works on a copy of the keys, as `#end` deletes from the map and runs listeners. If `close`
      // follows `error`, the sessions already ended are no longer there to end twice.
      for (const sessionId of [...this.#sessions.keys()]) this.#end(sessionId, 'lost');
    };
    input.on('data', (chunk: Buffer) => this.#read(chunk));
    input.on('close', lose).on('error', lose);
    output.on('error', lose);
    this.root.on('Target.detachedFromTarget', ({ sessionId }) => this.#end(sessionId, 'closed'));
  }

  session(sessionId: string | undefined): Session {
    const session = this.#sessions.get(sessionId) ?? new Session((...call) => this.#call(sessionId, ...call));
    this.#sessions.set(sessionId, session);
    return session;
  }

  #call(sessionId: string | undefined, method: string, params: object): Promise<unknown> {
    return new Promise((resolve, reject) => {
      // What is thrown inside the promise's executor rejects the promise, so callers of `send` get
      // no synchronous error.
      if (!this.#sessions.has(sessionId)) throw new Error(`${method}: the target has gone`);
      const id = ++this.#lastId;
      // `JSON.stringify` escapes zero characters within strings, so the zero byte can only mean
      // the end. It also leaves out an undefined `sessionId`.
      const message = Buffer.from(`${JSON.stringify({ id, method, params, sessionId })}\0`);
      if (message.length > MAX_MESSAGE_LENGTH) throw new Error(`${method}: the message is too large`);
      this.#calls.set(id, { method, sessionId, resolve, reject });
      this.#output.write(message);
    });
  }

  #read(chunk: Buffer): void {
    let start = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      // Chunks may end anywhere. Of `{"id":1}\0{"id"` the first 8 bytes are a message and the
      // rest, from 9 on, waits for the next chunk. Bytes are joined before decoding, so a
      // character split between chunks survives.
      const text = Buffer.concat([...this.#unfinished, chunk.subarray(start, end)]).toString();
      this.#unfinished = [];
      start = end + 1;
      try {
        this.#dispatch(JSON.parse(text));
      } catch (error) {
        // One failing listener must not take the messages behind it, and every window, with it.
        console.error('[platform] a listener failed:', error);
      }
    }
    if (start < chunk.length) this.#unfinished.push(chunk.subarray(start));
  }

  #dispatch(message: Incoming): void {
    if (message.id === undefined) {
      // Events for a session that is unknown or has ended are dropped.
      this.#sessions.get(message.sessionId)?.emit(message.method, message.params);
      return;
    }
    const call = this.#calls.get(message.id);
    this.#calls.delete(message.id);
    if (message.error) call?.reject(new Error(`${call.method}: ${message.error.message}`));
    else call?.resolve(message.result);
  }

  #end(sessionId: string | undefined, cause: 'closed' | 'lost'): void {
    const session = this.#sessions.get(sessionId);
    // Removed before `ended` is emitted, so a command sent from one of its listeners is rejected
    // at once instead of waiting for an answer.
    this.#sessions.delete(sessionId);
    for (const [id, call] of this.#calls) {
      if (call.sessionId !== sessionId) continue;
      this.#calls.delete(id);
      call.reject(new Error(`${call.method}: the target has gone`));
    }
    session?.emit('ended', cause);
  }
}
