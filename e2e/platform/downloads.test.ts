/*
 * Runs downloads against a local server and compares what the shell reports with what is on the
 * disk. Handlers on `platform.session` are registered in the shell before a download begins, and
 * `done` gives the outcome, either as the step's result or as a note to wait for. The tests cover
 * downloads with a path set in advance, the save dialog, and quitting afterwards.
 */
import { once } from 'node:events';
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect } from 'vitest';
import { test } from './theatre';

test('downloads follow redirects with the cookies, and each ends once in its true state', async ({ theatre }) => {
  // `/page.html` answers with the cookie it received, so the saved file tells whether the cookie
  // was sent. `/endless` announces 1e9 bytes, writes 1e5 and never ends, which keeps it running
  // until it is cancelled.
  const origin = await theatre.serve(({ url, headers }, response) => {
    if (url === '/login') response.writeHead(200, { 'content-type': 'text/html', 'set-cookie': 'user=ann' }).end();
    else if (url === '/moved') response.writeHead(302, { location: '/page.html' }).end();
    else if (url === '/page.html')
      response.writeHead(200, { 'content-type': 'text/html' }).end(`for ${headers.cookie}`);
    else if (url === '/endless') response.writeHead(200, { 'content-length': 1e9 }).write(Buffer.alloc(1e5));
    else response.writeHead(404).end('not found');
  });
  await theatre.start();
  await theatre.run(({ window }, address) => window.contents.load(address), `${origin}/login`);

  // The step is registered for one download and resolves with its outcome, its redirect chain and
  // whether it came from the puppet's window.
  const download = (address: string, name: string) =>
    theatre.run(
      ({ platform, window }, [source = '', path = '']) =>
        new Promise((resolve) => {
          platform.session.once('download', (item, contents) => {
            item.setSavePath(path);
            // Only `/endless` has this total. It is cancelled once some bytes have arrived, so a
            // download already under way is what stops.
            item.on('updated', ({ receivedBytes, totalBytes }) => receivedBytes && totalBytes === 1e9 && item.cancel());
            item.on('done', (outcome) => resolve([outcome, item.redirectChain, contents === window.contents]));
          });
          window.contents.startDownload(source);
        }),
      [address, join(theatre.home, name)],
    );

  const chain = [`${origin}/moved`, `${origin}/page.html`];
  expect(await download(`${origin}/moved`, 'saved')).toEqual(['completed', chain, true]);
  expect(readFileSync(join(theatre.home, 'saved'), 'utf8')).toBe('for user=ann');

  for (const [address, name, outcome] of [
    [`${origin}/missing`, 'lost', 'interrupted'],
    ['http://127.0.0.1:1/', 'lost', 'interrupted'],
    [`${origin}/page.html`, 'no/such/folder', 'interrupted'],
    [`${origin}/endless`, 'lost', 'cancelled'],
  ] as const) {
    // Without a redirect the chain holds just the address itself. No file may remain under the
    // chosen name after a failure or a cancellation.
    expect(await download(address, name)).toEqual([outcome, [address], true]);
    expect(existsSync(join(theatre.home, name))).toBe(false);
  }
  await expect.poll(() => readdirSync(join(theatre.home, '.config/Puppet/Browser/Incoming'))).toEqual([]);
  // The window still has the page it loaded before the downloads, so none of them navigated it.
  expect(await theatre.run(({ window }) => window.contents.address())).toBe(`${origin}/login`);
});

test.for(['with', 'without'])(
  'a download without a path asks where to save, %s zenity',
  async (zenity, { theatre }) => {
    if (zenity === 'without') theatre.hideZenity();
    await theatre.start();
    // The folder doesn't exist yet, so a completed download also shows that it gets created.
    const target = join(theatre.home, 'new folder', '笔记.txt');
    await theatre.run(({ platform, note }, path) => {
      platform.session.on('download', (item) => {
        // The preset only fills in the dialog, which still appears and has to be dismissed below.
        item.presetSaveDialog(path);
        item.on('done', (outcome) => note(`${item.suggestedName} ${outcome}`));
      });
    }, target);
    const page = await theatre.page();

    // Escape comes first, then Return accepts the preset path. The same page must be able to ask
    // again after a cancelled download.
    for (const [key, outcome] of [
      ['Escape', 'cancelled'],
      ['Return', 'completed'],
    ] as const) {
      await theatre.inFront('Puppet page');
      await page.getByRole('heading').click();
      await page.evaluate(() => {
        const href = URL.createObjectURL(new Blob(['notes']));
        Object.assign(document.createElement('a'), { href, download: 'notes.txt' }).click();
      });
      await theatre.dismiss('Save as', key);
      await theatre.noted(`notes.txt ${outcome}`);
    }
    expect(readFileSync(target, 'utf8')).toBe('notes');
  },
);

test.for([
  ['a host that only the browser can read', 'http://xn--a.localhost:1/x', 'interrupted'],
  ['an address like that of a new window', '/?~window=1', 'completed'],
])('a download from %s ends, and so does the program', async ([, address = '', outcome], { theatre }) => {
  const origin = await theatre.serve((_, response) => response.end('bytes'));
  // The exit is listened for from the start, so it can't be missed later.
  const exit = once(await theatre.start(), 'exit');
  await theatre.run(
    ({ platform, window, note }, [source = '', path = '']) => {
      platform.session.once('download', (item) => {
        item.setSavePath(path);
        item.on('done', note);
      });
      window.contents.startDownload(source);
    },
    [address.startsWith('/') ? origin + address : address, join(theatre.home, 'saved')],
  );
  await theatre.noted(outcome ?? '');
  // The timer lets the step return its reply before the shell begins to quit.
  await theatre.run(({ platform }) => void setTimeout(() => platform.app.quit()));
  expect(await exit).toEqual([0, null]);
});
