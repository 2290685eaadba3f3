import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, onTestFinished, test, vi } from 'vitest';
import { MessageKind } from './busWire';
import { askForScreenshot } from './screenshotPortal';
import { createBus } from './testBus';

const HANDLE = '/org/freedesktop/portal/desktop/request/1_1/a';

/** A desktop that has stored a screenshot, and answers in one go. */
async function startDesktop(status: number, path = HANDLE) {
  const folder = mkdtempSync(join(tmpdir(), 'pictures-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = join(folder, 'Screen 1.png');
  writeFileSync(file, 'screen');
  const body = [status, [['uri', ['s', pathToFileURL(file).href]]]];
  const response = { kind: MessageKind.signal, replySerial: undefined, signature: 'ua{sv}', body };
  const bus = createBus(({ member }) =>
    member === 'Screenshot'
      ? [
          { signature: 'o', body: [HANDLE] },
          { ...response, path, interface: 'org.freedesktop.portal.Request', member: 'Response' },
        ]
      : [{}],
  );
  await bus.start();
  return file;
}

test('the desktop’s screenshot is read and not left behind; the user may refuse it', async () => {
  const file = await startDesktop(0);
  expect([String(await askForScreenshot()), existsSync(file)]).toEqual(['screen', false]);
  await startDesktop(1);
  expect(await askForScreenshot()).toBeUndefined();
});

test('another program can’t answer in its place, and a desktop without a portal is a failure', async () => {
  const file = await startDesktop(0, `${HANDLE}b`);
  await expect(askForScreenshot()).rejects.toThrow();
  expect(existsSync(file)).toBe(true);
  await createBus(({ member }) => [{ kind: member === 'Hello' ? MessageKind.reply : MessageKind.error }]).start();
  await expect(askForScreenshot()).rejects.toThrow('Screenshot failed');
});

test('a desktop that never answers is given up', async () => {
  const bus = createBus(({ member }) => [member === 'Screenshot' ? { signature: 'o', body: [HANDLE] } : {}]);
  await bus.start();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const asked = expect(askForScreenshot()).rejects.toThrow('answered no request');
  // The request has been taken, and only the answer is waited for.
  await vi.waitFor(() => expect([bus.calls.length, vi.getTimerCount()]).toEqual([2, 1]));
  await vi.advanceTimersByTimeAsync(60_000);
  await asked;
});
