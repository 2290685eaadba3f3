import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { expect } from 'vitest';
import { field } from '../chat/steps';
import { test } from '../support/journey';
import { press, shows } from '../support/steps';
import { trySandbox } from './sandboxSteps';
import { choose, control, frameOf, openFile, openReference, postFile, preview, reads, sourceOf } from './steps';

test('a report runs its scripts, and no document reaches the login or the chat', async ({ newProfile, service }) => {
  await trySandbox(await openReference(await newProfile({ user: 'ann' })), service);
});

test('a report also shows from a host that sends the policy of former versions', async ({ newProfile, service }) => {
  const page = await openReference(await newProfile({ user: 'ann' }));
  await page.route('**/preview-frame.html', async (route) => {
    const headers = { 'content-security-policy': "sandbox allow-scripts; frame-ancestors 'self'" };
    await route.fulfill({ response: await route.fetch(), headers: { 'content-type': 'text/html', ...headers } });
  });
  await trySandbox(page, service);
});

test('a report shows while one of its pictures is still on its way', async ({ newProfile, service }) => {
  await postFile(service, 'slow.html', '<p>Sales</p><img src="https://stranger.test/a.png">');
  const page = await openReference(await newProfile({ user: 'ann' }));
  await page.route('https://stranger.test/a.png', () => {});
  await openFile(page, 'slow.html');
  await reads(page, 'Rendering...');
  await preview(page).getByText('Rendering...').waitFor({ state: 'detached' });
  await frameOf(page).getByText('Sales').waitFor();
});

const TASKS = `<form><input required><button name="by" value="hand">Add</button></form><button id="copy">Copy</button>
<p></p>
<script>
  const show = () => { document.querySelector('p').textContent = localStorage.tasks ?? 'None'; };
  document.querySelector('form').addEventListener('submit', (event) => {
    event.preventDefault();
    const by = new FormData(event.target, event.submitter).get('by');
    localStorage.tasks = (localStorage.getItem('tasks') ?? '') + event.target[0].value + ' by ' + by + '. ';
    event.target.reset();
    show();
  });
  copy.onclick = () => navigator.clipboard.writeText(localStorage.tasks);
  show();
</script>`;

test('a small tool keeps what its form is given until it is closed, and copies it', async ({ newProfile, service }) => {
  await postFile(service, 'tasks.html', TASKS);
  await postFile(service, 'others.html', TASKS);
  const page = await openReference(await newProfile({ user: 'ann' }));
  await openFile(page, 'tasks.html');
  const frame = frameOf(page);
  const field = frame.getByRole('textbox');
  await frame.getByText('None').waitFor();
  await control(page, 'Close').focus();
  await frame.getByRole('button', { name: 'Add' }).click();
  await field.fill('Tea');
  await field.press('Enter');
  await frame.getByText('Tea by hand.').waitFor();
  await field.fill('Milk');
  await frame.getByRole('button', { name: 'Add' }).click();
  await frame.getByText('Tea by hand. Milk by hand.').waitFor();
  await frame.getByRole('button', { name: 'Copy' }).click();
  await field.press('Control+V');
  await expect.poll(() => field.inputValue()).toBe('Tea by hand. Milk by hand. ');

  for (const name of ['others.html', 'tasks.html']) {
    await openFile(page, name);
    await frame.getByText('None').waitFor();
  }

  // What finds nothing in its storage would load itself anew without end.
  await postFile(service, 'notes.html', '<p>Notes</p><script>localStorage.seen ??= location.reload()</script>');
  await openFile(page, 'notes.html');
  await frame.getByText('Notes').evaluate(() => new Promise((resolve) => setTimeout(resolve, 200)));
});

/** By when they begin. */
const THIEVES = {
  'begins.html': 'begin()',
  'pointed.html': 'onmousemove = begin',
  'left.html': 'document.onmouseleave = begin',
};

test('a document gets the keys by a press, and goes when it keeps taking them', async ({ newProfile, service }) => {
  await postFile(service, 'tool.html', '<input id="own"><script>setInterval(() => own.focus(), 1000)</script>');
  for (const [name, start] of Object.entries(THIEVES)) {
    const script = `const begin = () => setInterval(() => own.focus(), 50); ${start}`;
    await postFile(service, name, `<input id="own"><script>${script}</script>`);
  }
  const page = await openReference(await newProfile({ user: 'ann' }));
  const frame = page.locator('iframe');
  const composer = field(page);
  await composer.click();
  await openFile(page, 'tool.html');
  const own = frameOf(page).getByRole('textbox');
  await own.click();
  // For longer than the page waits to be told of the press.
  await page.keyboard.type('Tea', { delay: 250 });
  expect(await own.inputValue()).toBe('Tea');
  await composer.click();
  await page.keyboard.type('Tea for Bo', { delay: 250 });
  await own.waitFor();
  await composer.fill('');
  // It would break off each word that an input method composes.
  const inputMethod = await page.context().newCDPSession(page);
  await inputMethod.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', windowsVirtualKeyCode: 229 });
  await reads(page, /^HTML rendering failed/);

  await choose(page, 'Preview');
  await composer.click();
  // Before anybody writes.
  await openFile(page, 'begins.html');
  await reads(page, /^HTML rendering failed/);

  await openFile(page, 'pointed.html');
  await choose(page, 'Preview');
  await composer.click();
  await frame.hover();
  await reads(page, /^HTML rendering failed/);

  await openFile(page, 'left.html');
  await choose(page, 'Preview');
  await frame.hover();
  await page.keyboard.press('Tab');
  await composer.click();
  await reads(page, /^HTML rendering failed/);
  await page.keyboard.type('For Bo alone');
  expect(await composer.innerText()).toBe('For Bo alone');
});

test('the page listens to its frame, and to nobody else', async ({ newProfile, service }) => {
  const policy = `<meta http-equiv="content-security-policy" content="connect-src 'none'">`;
  await postFile(service, 'strict.html', `<head>${policy}</head><script>fetch('/').catch(() => {})</script>`);
  await postFile(
    service,
    'fails.html',
    `<button onclick="parent.postMessage({ type: 'html-render-error', message: 'Sign in at a.test' }, '*')">Fail`,
  );
  const page = await openReference(await newProfile({ user: 'ann' }));
  await openFile(page, 'strict.html');
  await reads(page, 'Unable to safely preview this HTML');
  await control(page, 'View source').click();
  await sourceOf(page).waitFor();
  await choose(page, 'Preview');
  await reads(page, 'Unable to safely preview this HTML');

  await openFile(page, 'fails.html');
  const fail = frameOf(page).getByRole('button', { name: 'Fail' });
  await fail.waitFor();
  await page.evaluate(async () => {
    postMessage({ type: 'html-render-error', message: 'Forged' }, '*');
    await new Promise((heard) => addEventListener('message', heard, { once: true }));
  });
  await fail.click();
  await reads(page, 'Render error: Unknown error');

  await choose(page, 'Preview');
  await choose(page, 'Source');
  await sourceOf(page).waitFor();
  expect(await preview(page).getByText('Render error').count()).toBe(0);
});

test('a site that a report links to can’t ask for the report', async ({ newProfile, service }) => {
  await postFile(service, 'secret.html', '<a href="https://stranger.test/">Away</a>');
  const page = await openReference(await newProfile({ user: 'ann' }));
  const body = `<script>
    onmessage = ({ data }) => document.write('Got ' + data.length);
    parent.postMessage({ type: 'preview-frame-ready' }, '*');
  </script>`;
  await page.route('https://stranger.test/', (route) => route.fulfill({ contentType: 'text/html', body }));
  await openFile(page, 'secret.html');
  const link = frameOf(page).getByRole('link', { name: 'Away' });
  await link.waitFor();
  await Promise.all([page.waitForEvent('framedetached'), link.dispatchEvent('click')]);
  await link.waitFor();
});

test('a tab of its own shows an attachment for as long as its owner’s login is there', async ({
  newProfile,
  service,
}) => {
  const { token } = await service.signIn('ann');
  const id = crypto.randomUUID();
  const key = `zuno.html-preview.${id}`;
  const url = `${service.origin}/file/chat/sample/report.html`;
  const file = { url, name: 'report.html', extension: 'html', previewBaseUrl: `${service.origin}/` };
  const page = await newProfile();
  const sockets: string[] = [];
  page.on('websocket', (socket) => sockets.push(socket.url()));

  async function reloadAs(ownerUid: string) {
    const descriptor = { version: 1, id, ownerUid, ownerSessionId: 'tab', spaceId: SAMPLE_SPACES.acme, file };
    const entries = { uidtab: 'ann', tokentab: token, [key]: JSON.stringify(descriptor) };
    await page.evaluate((own) => void Object.assign(sessionStorage, own), entries);
    await page.reload();
  }

  await page.goto(`/file-preview#${id}`);
  await shows(page, 'This preview has expired. Open the attachment again from the chat.');
  await reloadAs('ann');
  await frameOf(page).getByRole('button', { name: 'Clicks: 0' }).waitFor();
  await page.reload();
  await frameOf(page).getByRole('button', { name: 'Clicks: 0' }).click();
  // The base address would lead this link to the chat.
  await frameOf(page).getByRole('link', { name: 'To the end' }).click();
  await expect
    .poll(() =>
      frameOf(page)
        .locator('body')
        .evaluate(() => scrollY),
    )
    .toBeGreaterThan(1000);
  const [download] = await Promise.all([page.waitForEvent('download'), press(page, 'Download')]);
  expect([await page.title(), download.suggestedFilename(), sockets]).toEqual(['report.html', 'report.html', []]);

  await reloadAs('bo');
  await shows(page, 'This preview has expired. Open the attachment again from the chat.');
  await expect.poll(() => page.evaluate((own) => sessionStorage.getItem(own), key)).toBeNull();
});

test('outside a frame, the frame’s file has no origin and writes nothing', async ({ newProfile }) => {
  const page = await newProfile();
  await page.goto('/preview-frame.html');
  const seen = await page.evaluate(async () => {
    postMessage('<p>Written</p>', '*');
    await new Promise((heard) => addEventListener('message', heard, { once: true }));
    return [self.origin, document.querySelectorAll('p').length];
  });
  expect(seen).toEqual(['null', 0]);
});
