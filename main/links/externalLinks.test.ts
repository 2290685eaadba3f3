/*
 * Tests the external links through a whole test shell. Clicks arrive as events of the page and
 * requests as channel calls; the outcome shows in the addresses that the desktop opened, the
 * questions that the dialogs recorded and the log. A test plays the user by replacing the dialog's
 * answer, and a second start in the first one's home shows what was stored. The normalizing of
 * hosts is the one part called directly.
 */
import {
  IPC_ASK_TRUST_CONVOY_HOST,
  IPC_OPEN_EXTERNAL_URL,
  IPC_TRUSTED_DOMAIN_REMOVE,
  IPC_TRUSTED_DOMAINS_GET,
} from '@shared/channels';
import { expect, test } from 'vitest';
import { API, PROFILE, recordLog, settled, startTestShell, type TestShellOptions } from '../testing/testShell';
import { normalizeTrustedHost } from './trustedHosts';

const FILE = `${PROFILE}/convoy-trusted-hosts.json`;
/**
 * Button 0 is "Open", and the ticked box is the one that trusts the host.
 */
const OPEN_AND_TRUST = () => ({ button: 0, checked: true });

async function start(options?: TestShellOptions) {
  const shell = await startTestShell(options);
  // The addresses of one call are emitted before anything is awaited, so they act as rapid clicks;
  // separate calls follow one another.
  function click(...addresses: string[]): Promise<void> {
    for (const address of addresses) shell.page.emit('windowRequested', address);
    return settled();
  }
  return { ...shell, click };
}

// Port 443 is the default of https, which URL parsing drops, so its row checks that the port is
// put back.
test.each([
  [' Docs.Example ', 'docs.example'],
  ['a.example:443', 'a.example:443'],
  ['a.example:8443', 'a.example:8443'],
  ['user@a.example', undefined],
  ['a.example/path', undefined],
  ['https://a.example', undefined],
  [7, undefined],
])('the host %j is trusted as %j', (value, expected) => {
  expect(normalizeTrustedHost(value)).toBe(expected);
});

test('links to built-in hosts open at once; other schemes never reach the system, nor their secrets the log', async () => {
  const log = recordLog();
  const { click, desktop, dialogs } = await start();
  await click(`${API}/a b`, 'https://issues.example/', 'file:///etc/passwd?secret', 'javascript:secret', 'tel:1', '');
  expect([desktop.openedAddresses, dialogs.questions]).toEqual([[`${API}/a%20b`, 'https://issues.example/'], []]);

  // The failure's own text repeats the address with its query, so the log has to be cleaned there
  // as well.
  desktop.openFailure = `no handler for ${API}/x?secret`;
  await click(`${API}/x?secret`);
  expect(log()).toContain('[external-link] denied non-http(s) URL (file:///etc/passwd)');
  expect(log()).toContain(`[external-link] openExternal failed (${API}/x):`);
  expect(log()).not.toContain('secret');
});

test('clicks on one address share a dialog, and "Cancel" stores nothing', async () => {
  const { click, page, desktop, dialogs } = await start({ locale: 'zh-CN' });
  // The box is ticked too, to show that it counts for nothing without "Open".
  dialogs.answer = () => ({ button: 1, checked: true });
  await click('https://a.example/1', 'https://a.example/1', 'https://a.example/2');
  await click('https://a.example/1');
  // The question's detail ends with the address, so its last character tells the links apart. The
  // two rapid clicks on "/1" give one question; the later click asks again, because an answer is
  // shared only while its dialog is open.
  expect(dialogs.questions.map(({ detail }) => detail?.at(-1))).toEqual(['1', '2', '1']);
  expect(dialogs.questions[0]).toMatchObject({ message: '是否在浏览器中打开“a.example”的链接？', defaultButton: 1 });
  expect([desktop.openedAddresses, await page.invoke(IPC_TRUSTED_DOMAINS_GET)]).toEqual([[], []]);
});

test('a trusted host lasts across starts, for exactly its port, until it is removed', async () => {
  const first = await start();
  first.dialogs.answer = OPEN_AND_TRUST;
  await first.click('https://a.example:8443/');
  expect(first.desktop.openedAddresses).toHaveLength(1);

  // The answer is not replaced in this second start, so a question here opens nothing, and what
  // does open was trusted by the stored file.
  const { click, page, desktop } = await start({ home: first.home });
  await click('https://a.example:8443/x', 'https://a.example/', 'https://a.example:9999/');
  expect(await page.invoke(IPC_TRUSTED_DOMAIN_REMOVE, 'A.example:8443')).toEqual([]);
  await click('https://a.example:8443/y');
  expect(desktop.openedAddresses).toEqual(['https://a.example:8443/x']);
});

test('a host that cannot be stored opens this time; a dialog that fails opens nothing', async () => {
  // An entry below the file's path turns that path into a directory, which can be neither read as
  // a file nor replaced by one.
  const { click, desktop, dialogs } = await start({ files: { [`${FILE}/in-the-way`]: '' } });
  dialogs.answer = OPEN_AND_TRUST;
  await click('https://a.example/1');
  dialogs.answer = () => Promise.reject(new Error('window closed'));
  await click('https://a.example/2');
  expect(desktop.openedAddresses).toEqual(['https://a.example/1']);
});

test("the list holds the user's hosts once each, and built-in hosts cannot be removed", async () => {
  // One of the five entries remains: "B.example" is the first again in capitals, "x/y" and 3 are
  // no hosts, and the last is built in.
  const { click, page, desktop } = await start({
    files: { [FILE]: ['b.example', 'B.example', 'x/y', 3, 'api.example'] },
  });
  expect(await page.invoke(IPC_TRUSTED_DOMAIN_REMOVE, 'api.example')).toEqual(['b.example']);
  await expect(page.invoke(IPC_TRUSTED_DOMAIN_REMOVE, 'x/y')).rejects.toThrow('invalid trusted host');
  // The removal above raised no error for the built-in host but changed nothing, so its links
  // still open.
  await click(API);
  expect(desktop.openedAddresses).toHaveLength(1);
});

test('only an issue link on a trusted host is previewed', async () => {
  const { page, desktop, dialogs } = await start();
  const ask = (address: string) => page.invoke(IPC_ASK_TRUST_CONVOY_HOST, address);
  // The host is built in, so the path alone causes each refusal: one segment too many, an escaped
  // slash, a broken escape, and a wrong third segment.
  for (const path of ['/convoy/p/issues/1/x', '/convoy/p%2Fq/issues/1', '/convoy/p/issues/%', '/convoy/p/pulls/1']) {
    expect(await ask(API + path)).toEqual({ mode: 'cancel' });
  }
  expect(dialogs.questions).toEqual([]);

  // Accepted in spite of its looks: "%2D" is only a hyphen, and the slash at the end adds no
  // segment.
  const link = 'https://b.example/convoy/p/issues/A%2D1/';
  expect(await ask(link)).toEqual({ mode: 'cancel' });
  dialogs.answer = OPEN_AND_TRUST;
  // The first call asks, trusts the host and opens the link. The second finds the host trusted and
  // leaves the link to the preview, so only one address is opened.
  expect([await ask(link), await ask(link)]).toEqual([{ mode: 'open' }, { mode: 'preview' }]);
  expect(desktop.openedAddresses).toEqual([link]);
});

test('a request opens any web address without a question, and says why it does not', async () => {
  const { page, desktop } = await start();
  const open = (address: string) => page.invoke(IPC_OPEN_EXTERNAL_URL, address);
  expect(await open('https://a.example')).toEqual({ ok: true });
  expect(await open('')).toEqual({ ok: false, reason: 'invalid-url' });
  expect(await open('mailto:a@b.example')).toEqual({ ok: false, reason: 'non-http-url' });
  desktop.openFailure = 'no browser';
  // The address was fine and the system failed, so the result carries no reason.
  expect(await open('https://a.example')).toEqual({ ok: false });
  expect(desktop.openedAddresses).toEqual(['https://a.example/']);
});
