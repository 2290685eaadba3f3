/*
 * Turns HTTP upgrade requests into web sockets, hands each to `serveSocket`, and pings them all at
 * a fixed interval. The heartbeat timer doubles as the sign that the server is running: `start`
 * sets it, `stop` clears it, and `upgrade` refuses while there is none. A socket that has not
 * answered by the next round is cut off.
 */
import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import { MAX_FRAME_BYTES } from '@/imClient/frames';
import type { Service } from '../service';
import { serveSocket } from './serveSocket';

export const IM_PATH = '/ws';

export const imAddress = (origin: string) => origin.replace(/^http/, 'ws') + IM_PATH;

const HEARTBEAT_MS = 30_000;

/** Accepts the web sockets of the IM protocol and drops those that have gone silent. */
export class ImServer {
  readonly #service: Service;
  readonly #sockets = new WebSocketServer({ noServer: true, maxPayload: MAX_FRAME_BYTES });
  readonly #awaitingPong = new WeakSet<WebSocket>();
  #heartbeat: NodeJS.Timeout | undefined;

  constructor(service: Service) {
    this.#service = service;
  }

  start(): void {
    // A second start keeps the running timer; two of them would halve the time a client has to
    // answer.
    this.#heartbeat ??= setInterval(() => this.#checkSockets(), HEARTBEAT_MS);
  }

  /** Goes away as a crashed server would: the sockets break without a word, and new ones are turned away. */
  stop(): void {
    clearInterval(this.#heartbeat);
    this.#heartbeat = undefined;
    // Emptied before the sockets break, so nobody counts as connected any more when their close
    // handlers run.
    this.#service.connections.clear();
    for (const socket of this.#sockets.clients) socket.terminate();
  }

  upgrade(request: IncomingMessage, transport: Duplex, head: Buffer): void {
    if (!this.#heartbeat) {
      // Written by hand, since an upgrade comes with a bare stream and no response object.
      transport.end('HTTP/1.1 503 Service Unavailable\r\nConnection: close\r\n\r\n');
      return;
    }
    this.#sockets.handleUpgrade(request, transport, head, (socket) => {
      socket.on('pong', () => this.#awaitingPong.delete(socket));
      serveSocket(this.#service, socket, transport);
    });
  }

  #checkSockets(): void {
    for (const socket of this.#sockets.clients) {
      // Still waiting since the last round, so a silent socket lives for at least one interval and
      // less than two.
      if (this.#awaitingPong.has(socket)) {
        socket.terminate();
      } else {
        this.#awaitingPong.add(socket);
        socket.ping();
      }
    }
  }
}
