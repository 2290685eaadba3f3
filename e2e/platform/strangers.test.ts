import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { type Theatre, test } from './theatre';

/** A site whose page is `body`. A path that begins with "/to/" redirects to the address that follows. */
function serveStranger(theatre: Theatre, body: string): Promise<string> {
  return theatre.serve(({ url = '' }, response) => {
    if (url.startsWith('/to/')) response.writeHead(302, { location: url.slice('/to/'.length) }).end();
    else response.writeHead(200, { 'content-type': 'text/html' }).end(`<title>Stranger</title>${body}`);
  });
}

async function showStranger(theatre: Theatre, body: string): Promise<Page> {
  const origin = await serveStranger(theatre, body);
  await theatre.start();
  const page = await theatre.page();
  await theatre.run(({ window }, address) => window.contents.load(address), origin);
  return page;
}

test('a redirect leads to no other program', async ({ theatre }) => {
  for (const name of ['xdg-open', 'xdg-email']) theatre.addProgram(name, 'echo "handed over $1" >> "$HOME/notes"');
  const links = ['mailto:ann@acme.test', 'SSH://host', '/last'].map((to) => `<a href="/to/${to}">${to}</a> `);
  const page = await showStranger(theatre, links.join(''));
  await theatre.inFront('Stranger');
  for (const name of ['mailto', 'SSH']) {
    const failed = page.waitForEvent('requestfailed');
    await page.getByRole('link', { name }).click({ noWaitAfter: true });
    // A redirect that the browser follows fails too, but at the address that it leads to.
    expect((await failed).url()).toContain('/to/');
  }
  await page.getByRole('link', { name: 'last' }).click();
  await page.waitForURL('**/last');
  expect(theatre.notes().filter((note) => note.startsWith('handed over'))).toEqual([]);
});

test('the developer tools that a key in a frame opens are closed', async ({ theatre }) => {
  const origin = await serveStranger(theatre, '<input aria-label="Inner">');
  await theatre.start();
  const page = await theatre.page();
  await page.evaluate((src) => document.body.append(Object.assign(document.createElement('iframe'), { src })), origin);
  await theatre.inFront('Puppet page');
  await page.frameLocator('iframe').getByLabel('Inner').click();

  const watcher = await page.context().browser()?.newBrowserCDPSession();
  const tools = new Map<string, 'open' | 'closed'>();
  for (const event of ['Target.targetCreated', 'Target.targetInfoChanged'] as const) {
    watcher?.on(
      event,
      ({ targetInfo: { targetId, url } }) => url.startsWith('devtools:') && tools.set(targetId, 'open'),
    );
  }
  watcher?.on('Target.targetDestroyed', ({ targetId }) => tools.has(targetId) && tools.set(targetId, 'closed'));
  await watcher?.send('Target.setDiscoverTargets', { discover: true });
  await theatre.xdotool('key', 'F12');
  await expect.poll(() => [...tools.values()]).toEqual(['closed']);
});

/** Runs in the page: takes over the link to the isolated world, and asks it for the path of the picked file. */
function stealPath(input: HTMLInputElement): Promise<unknown> {
  let carrier: EventTarget | undefined;
  const { dispatchEvent } = EventTarget.prototype;
  EventTarget.prototype.dispatchEvent = function (event) {
    carrier = this;
    return dispatchEvent.call(this, event);
  };
  open();
  return new Promise((resolve) => {
    carrier?.addEventListener('page', (event) => {
      const { value } = (event as CustomEvent).detail.outcome;
      if (value.kind === 'plain') resolve(value.value);
    });
    const values = [{ kind: 'record', fields: [['pathOf', { kind: 'plain', value: input.files?.[0] }]] }];
    carrier?.dispatchEvent(new CustomEvent('shell', { detail: { kind: 'call', id: 0, values } }));
  });
}

test("a foreign page doesn't learn where a picked file lies", async ({ theatre }) => {
  const page = await showStranger(theatre, '<input type="file">');
  const file = join(theatre.home, 'private.txt');
  writeFileSync(file, '');
  const tools = await page.context().newCDPSession(page);
  const { result } = await tools.send('Runtime.evaluate', { expression: 'document.querySelector("input")' });
  await tools.send('DOM.setFileInputFiles', { files: [file], objectId: result.objectId });
  expect(await page.locator('input').evaluate(stealPath)).toBeUndefined();
});

test('a foreign page opens one address for a click, and none without', async ({ theatre }) => {
  const origin = await serveStranger(
    theatre,
    `<button>Open</button><iframe></iframe><script>
      function flood(name) {
        for (let number = 1; number <= 5; number++) {
          open('https://a.example/' + name + number);
          frames[0].open('https://b.example/' + name + number);
        }
        door.send('note', name + ' done');
      }
      flood('load');
      document.querySelector('button').onclick = () => flood('click');
    </script>`,
  );
  await theatre.start();
  await theatre.run(({ window }, address) => window.contents.load(address), origin);
  await theatre.noted('load done');
  await (await theatre.page()).getByRole('button').click();
  await theatre.noted('click done');
  expect(theatre.notes().filter((note) => note.startsWith('windowRequested'))).toEqual([
    'windowRequested https://a.example/click1',
    'windowRequested https://b.example/click1',
  ]);
});

test('only the own page has permissions, and nobody is asked for one', async ({ theatre }) => {
  const page = await showStranger(theatre, '');
  const states = () =>
    page.evaluate(() => {
      const names = ['microphone', 'notifications', 'clipboard-read', 'clipboard-write', 'geolocation', 'camera'];
      return Promise.all(names.map(async (name) => (await navigator.permissions.query({ name } as never)).state));
    });
  expect(await states()).toEqual(Array(6).fill('denied'));
  await theatre.run(({ window }) => window.contents.load('https://app.local/index.html'));
  await expect.poll(states).toEqual([...Array(4).fill('granted'), 'denied', 'denied']);
});

test('a foreign page that takes no files gets them only in its fields for files', async ({ theatre }) => {
  const page = await showStranger(theatre, '<p>Text</p><input type="file">');
  const refusedBy = (selector: string) =>
    page.locator(selector).evaluate((target) => {
      const dataTransfer = new DataTransfer();
      dataTransfer.items.add(new File([], 'plan.pdf'));
      const init = { dataTransfer, bubbles: true, cancelable: true };
      return ['dragenter', 'dragover', 'drop'].filter((type) => !target.dispatchEvent(new DragEvent(type, init)));
    });
  expect([await refusedBy('p'), await refusedBy('input')]).toEqual([['dragenter', 'dragover', 'drop'], []]);
});
