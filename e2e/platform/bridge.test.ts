/*
 * Checks the channel between the page and the shell from both ends. Functions given to
 * `theatre.run` execute in the shell, those given to `page.evaluate` in the page, where `door` is
 * what the bridge exposes. The puppet answers `echo` itself, while the tests add their other
 * handlers once it has started. One test covers what passes through, the other what must not.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect } from 'vitest';
import { test } from './theatre';

test('the bridge is there before the first script, and carries values, failures and events in order', async ({
  theatre,
}) => {
  await theatre.start();
  // The first note holds a process id, which differs from run to run, so it is left out.
  expect(theatre.notes().slice(1)).toEqual([
    'navigated https://app.local/index.html?sid=1 200',
    'first script sees --from-shell at https://app.local/index.html?sid=1',
    'loaded',
  ]);
  await theatre.run(({ platform }) => {
    platform.messages.handle('fail', () => Promise.reject(new Error('no luck')));
    platform.messages.handle('work', ({ contents }) => {
      for (const percent of [1, 2]) contents.send('progress', percent);
      return 'done';
    });
  });
  const page = await theatre.page();

  // JSON would turn both `undefined` and `NaN` in a list into null, so equality shows that the
  // bridge keeps them apart.
  const record = { text: '你好 😀', list: [1, null, undefined, Number.NaN], nested: { yes: true } };
  expect(await page.evaluate((value) => door.invoke('echo', value), record)).toEqual(record);
  expect(await page.evaluate(() => door.invoke('fail').catch((error) => error.message))).toBe('no luck');

  const heard = await page.evaluate(async () => {
    const lines: unknown[] = [];
    const removed = () => lines.push('removed');
    door.on('progress', (percent) => lines.push(percent));
    door.once('progress', () => lines.push('once'));
    door.on('progress', removed);
    door.removeListener('progress', removed);
    lines.push(await door.invoke('work'));
    return lines;
  });
  // The event 1 reaches the lasting listener and then the one-time listener, 2 finds the lasting
  // one alone, and "done" is added when the call resolves. The removed listener adds nothing.
  expect(heard).toEqual([1, 'once', 2, 'done']);

  const videoSurvives = await page.evaluate(async () => {
    // The 12 MiB pattern repeats every 251 bytes, which doesn't divide a power of two, so swapped
    // or shifted blocks of such a size would show up.
    const video = new Uint8Array(12 * 1024 * 1024).map((_, index) => index % 251);
    const { data } = (await door.invoke('echo', { data: video.buffer })) as { data: Uint8Array };
    return data instanceof Uint8Array && data.length === video.length && data.every((byte, at) => byte === video[at]);
  });
  expect(videoSurvives).toBe(true);

  const file = join(theatre.home, '视频.webm');
  writeFileSync(file, 'video');
  const input = page.getByLabel('File');
  const tools = await page.context().newCDPSession(page);
  // The protocol sets files on a remote object, so the input is looked up first to get its
  // `objectId`.
  const { result } = await tools.send('Runtime.evaluate', { expression: 'document.querySelector("[type=file]")' });
  await tools.send('DOM.setFileInputFiles', { files: [file], objectId: result.objectId });
  const pickedPath = () => input.evaluate((field: HTMLInputElement) => Reflect.get(field.files?.[0] ?? {}, 'path'));
  await expect.poll(pickedPath).toBe(file);
});

test('a hostile page reaches no more than the bridge script has exposed', async ({ theatre }) => {
  await theatre.start();
  await theatre.run(({ platform, note }) => void platform.messages.handle('secret', () => note('breached')));
  const page = await theatre.page();
  const findings = await page.evaluate(async () => {
    // It takes the element by which the two worlds talk, and calls whatever can be called through it.
    const { dispatchEvent } = EventTarget.prototype;
    let carrier: EventTarget | undefined;
    EventTarget.prototype.dispatchEvent = function (event) {
      // When the bridge dispatches an event during the `echo` call below, `this` is the element
      // that it uses.
      carrier = this;
      return dispatchEvent.call(this, event);
    };
    await door.invoke('echo');
    const values = [{ kind: 'plain', value: 'secret' }];
    // The forged calls try the ids -1 to 49, in case one of them is accepted. The `secret` handler
    // would leave the note "breached".
    for (let id = -1; id < 50; id++) {
      carrier?.dispatchEvent(new CustomEvent('shell', { detail: { kind: 'call', id, values } }));
    }
    const frame = document.body.appendChild(document.createElement('iframe')).contentWindow ?? {};
    return {
      tookCarrier: carrier instanceof Element,
      globals: ['toShell', 'fromShell', 'bridgeHost'].filter((name) => name in window),
      inFrame: ['door', 'toShell'].filter((name) => name in frame),
      replaced: Reflect.set(window, 'door', {}) || Reflect.set(door, 'invoke', () => {}),
      stillWorks: await door.invoke('echo', 'yes'),
    };
  });
  expect(findings).toEqual({ tookCarrier: true, globals: [], inFrame: [], replaced: false, stillWorks: 'yes' });
  expect(theatre.notes()).not.toContain('breached');
});
