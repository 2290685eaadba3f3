/*
 * Plays a D-Bus session bus for tests on a Unix socket in a fresh temporary folder. A client that
 * follows the stubbed address can connect once `start` has resolved. After the handshake each
 * chunk is decoded as one call, kept in `calls` and answered with what `answer` returns, while
 * `signal` writes to the latest connection.
 */
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished, vi } from 'vitest';
import { type BusMessage, decodeMessage, encodeMessage, MessageKind } from './busWire';

/** A session bus on which a service answers each call, if need be with further messages. */
export function createBus(answer: (call: BusMessage) => Partial<BusMessage>[]) {
  const folder = mkdtempSync(join(tmpdir(), 'bus-'));
  const path = join(folder, 'bus');
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', `unix:path=${path},guid=1`);
  const calls: BusMessage[] = [];
  let client: Socket | undefined;

  const server = createServer((socket) => {
    client = socket;
    socket.on('data', (chunk: Buffer) => {
      if (chunk.includes('AUTH EXTERNAL')) return void socket.write('OK 1\r\n');
      // `BEGIN\r\n` is seven bytes long and may arrive together with the first call, which starts
      // right behind it. Alone it leaves nothing to decode.
      const bytes = chunk.subarray(chunk.includes('BEGIN\r\n') ? 7 : 0);
      if (bytes.length === 0) return;
      const call = decodeMessage(bytes);
      calls.push(call);
      const reply = { kind: MessageKind.reply, serial: 1, replySerial: call.serial, body: [] };
      // Fields of the answer override these defaults, so a further message can have another kind.
      socket.write(Buffer.concat(answer(call).map((message) => encodeMessage({ ...reply, ...message }))));
    });
  });
  onTestFinished(() => {
    // A closed server still waits for open connections, so the client goes first.
    client?.destroy();
    server.close();
    rmSync(folder, { recursive: true, force: true });
  });

  return {
    calls,
    start: () => once(server.listen(path), 'listening'),
    signal(source: Partial<BusMessage>, signature: string, ...body: unknown[]) {
      client?.write(encodeMessage({ kind: MessageKind.signal, serial: 1, ...source, signature, body }));
    },
  };
}
