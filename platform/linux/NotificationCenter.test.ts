import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { type BusMessage, decodeMessage, encodeMessage, MessageKind } from './busWire';
import { NotificationCenter } from './NotificationCenter';

/** A session bus with a notification service on it, which gives every notification the id 7. */
function createBus() {
  const folder = mkdtempSync(join(tmpdir(), 'bus-'));
  const path = join(folder, 'bus');
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', `unix:path=${path},guid=1`);
  const calls: BusMessage[] = [];
  let client: Socket | undefined;

  const server = createServer((socket) => {
    client = socket;
    socket.on('data', (chunk: Buffer) => {
      if (chunk.includes('AUTH EXTERNAL')) return void socket.write('OK 1\r\n');
      const bytes = chunk.subarray(chunk.includes('BEGIN\r\n') ? 7 : 0);
      if (bytes.length === 0) return;
      const call = decodeMessage(bytes);
      calls.push(call);
      const reply = { kind: MessageKind.reply, serial: 1, replySerial: call.serial, signature: 'u', body: [7] };
      socket.write(encodeMessage(reply));
    });
  });
  onTestFinished(() => {
    client?.destroy();
    server.close();
    rmSync(folder, { recursive: true, force: true });
  });

  return {
    calls,
    start: () => once(server.listen(path), 'listening'),
    signal(member: string, signature: string, ...body: unknown[]) {
      const source = { interface: 'org.freedesktop.Notifications', member };
      client?.write(encodeMessage({ kind: MessageKind.signal, serial: 1, ...source, signature, body }));
    },
  };
}

function create(center: NotificationCenter) {
  const notification = center.create({
    title: "it's\0",
    body: '<a>',
    silent: true,
    urgency: 'normal',
    timeoutType: 'default',
    actions: [{ text: 'Reply' }],
  });
  const heard: string[] = [];
  notification.on('click', () => heard.push('click'));
  notification.on('action', (index) => heard.push(`action ${index}`));
  notification.on('close', () => heard.push('close'));
  return { notification, heard };
}

test('a notification shows its text as text, and reports its own click, action and close', async () => {
  const bus = createBus();
  await bus.start();
  const { notification, heard } = create(new NotificationCenter(() => 'Zuno'));
  await notification.show();
  expect(bus.calls.at(-1)?.body.slice(3, 6)).toEqual(["it's", '&lt;a&gt;', ['default', '', '0', 'Reply']]);

  bus.signal('ActionInvoked', 'us', 8, 'default');
  bus.signal('ActionInvoked', 'us', 7, 'default');
  bus.signal('ActionInvoked', 'us', 7, '0');
  bus.signal('NotificationClosed', 'uu', 7, 2);
  await expect.poll(() => heard).toEqual(['click', 'action 0', 'close']);
});

test('without a bus nothing shows; once it is there, a notification shows and can be closed', async () => {
  const bus = createBus();
  const center = new NotificationCenter(() => 'Zuno');
  await expect(create(center).notification.show()).rejects.toThrow();

  await bus.start();
  const { notification, heard } = create(center);
  await notification.show();
  notification.close();
  await expect.poll(() => bus.calls.at(-1)).toMatchObject({ member: 'CloseNotification', body: [7] });
  expect(heard).toEqual(['close']);
});
