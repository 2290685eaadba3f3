/*
 * Tests the webhook rules and view models without rendering anything. The request body, mention
 * limits, addresses, tabs, masking and shell quoting are checked as plain functions; the list and
 * the editor run against a real service object with some of its methods replaced. The order of
 * steps matters in the view model tests: several start an operation and then act before its answer
 * arrives.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { closeAllOverlays } from '@/framework/controls/overlays';
import { type IncomingWebhook, IncomingWebhookService } from '@/im/sources/incomingWebhookService';
import { Channel } from '@/imClient/records';
import { buildMemberOptions } from './edit/memberOptions';
import { type WebhookEditing, WebhookEditorVM } from './edit/WebhookEditorVM';
import { buildAdapterTabs, buildIncomingWebhookUrl, buildWebhookCurlExample, maskSecret } from './urls/pushUrls';
import { WebhookListVM } from './WebhookListVM';
import { buildWebhookUpsertReq, formOf, validateMentionUids } from './webhookRules';

const webhook = (webhook_id: string, more: Partial<IncomingWebhook> = {}): IncomingWebhook => ({
  ...{ webhook_id, name: 'CI', avatar: '', status: 1, creator_uid: 'ivy', created_at: 0, call_count: 0 },
  ...more,
});

// startList leaves fake timers on, which would stall a later test that waits in real time.
afterEach(() => {
  vi.useRealTimers();
  closeAllOverlays();
});

/**
 * The flag is the string 'true' on purpose: formOf has to read it as on, or clearing it below
 * would count as no change.
 */
const stored = webhook('a', { avatar: 'https://a.test', allow_mention_all: 'true', mention_uids: ['tom', 'uma'] });

// Each row gives a title, the stored webhook, whether the viewer is a manager, the changes to the
// opened form and the expected body. In 'no change' the empty name is skipped, and the uids come
// down to uma and tom, the stored pair in another order. A member's avatar is dropped, as only a
// manager may send one.
it.each([
  ['an empty new form', undefined, true, {}, {}],
  [
    'a new form',
    undefined,
    false,
    { name: ' B ', avatar: 'x', mentionBots: true },
    { name: 'B', allow_mention_bots: true },
  ],
  ['no change', stored, true, { name: '', mentionUids: [' uma', 'tom', 'tom', ''] }, undefined],
  ['a member’s avatar', stored, false, { avatar: '' }, undefined],
  [
    'what was cleared',
    stored,
    true,
    { avatar: ' ', mentionAll: false, mentionUids: [] },
    { avatar: '', allow_mention_all: false, mention_uids: [] },
  ],
])('builds the body for %s', (_, webhook, isManager, change, body) => {
  expect(buildWebhookUpsertReq({ ...formOf(webhook), ...change }, { isManager, webhook })).toEqual(body);
});

it('limits the mentions, and keeps a chosen one who has left among the options', () => {
  // Fifty uids are just allowed, and the repeated 'u1' doesn't count. The long one makes 51, which
  // is reported before its length; alone with 'a' its 41 characters are one too many.
  const fifty = Array.from({ length: 50 }, (_, index) => `u${index}`);
  const long = 'x'.repeat(41);
  const lists = [
    [...fifty, 'u1'],
    [...fifty, long],
    ['a', long],
  ];
  expect(lists.map(validateMentionUids)).toEqual([undefined, 'tooMany', 'tooLong']);

  const self = { uid: 'ivy', name: 'Me' };
  // 'ivy' is already in the list as the viewer, so only 'gone' is added, under its uid for want of
  // a name.
  const options = buildMemberOptions({ members: [], isBot: () => true, self, mentionUids: ['gone', 'ivy'] });
  expect([...options.values()].map(({ name }) => name)).toEqual(['Me', 'gone']);
});

it.each([
  ['/v1/incoming-webhooks/1/t', '/api/v1/', 'https://web.test/api/v1/webhooks/1/t'],
  ['v1/webhooks/1/t', 'https://api.test/v1', 'https://api.test/v1/webhooks/1/t'],
  ['/v1/webhooks/1/t', '', 'https://web.test/v1/webhooks/1/t'],
  ['HTTP://a.test/v1/incoming-webhooks/1', '', 'HTTP://a.test/v1/webhooks/1'],
  ['/v1/webhooks/1/t', 'http://', ''],
])('makes %s absolute under "%s"', (path, apiBase, url) => {
  expect(buildIncomingWebhookUrl(path, { apiBase, origin: 'https://web.test' })).toBe(url);
});

it('orders the tabs, and lets the service explain all but the two commands', () => {
  const service = { apiBase: '/', origin: 'https://web.test' };
  // 'blind' has no address and is dropped. 'gitlab' has one only through its example, and the
  // example for 'wecom' must not replace the command.
  const examples = [null, { key: 'blind' }, ...['extra', 'wecom', 'gitlab'].map((key) => ({ key, url: '/e' }))];
  const response = { urls: { wecom: '/w', github: '/g' }, adapter_examples: examples };
  // The general address comes from url here, as urls has no native entry. Without it, as in the
  // last check, the other addresses yield no tabs at all.
  const tabs = buildAdapterTabs({ ...response, url: '/n' }, service);

  expect(tabs.map(({ key }) => key)).toEqual(['native', 'github', 'gitlab', 'wecom', 'extra']);
  expect(tabs.flatMap(({ example }) => example?.key ?? [])).toEqual(['gitlab', 'extra']);
  expect(buildAdapterTabs(response, service)).toEqual([]);
});

it('masks all that might be the secret, and quotes for the shell', () => {
  // Each occurrence of the token is masked by itself. When it isn't found, or there is none, the
  // whole value gives way to the mask.
  expect([maskSecret('a/T/T', 'T'), maskSecret('a/b', 'T'), maskSecret('a/b', undefined)]).toEqual([
    'a/••••••••/••••••••',
    '••••••••',
    '••••••••',
  ]);
  expect(buildWebhookCurlExample('wecom', "https://a.test/'; rm", "it's")).toBe(
    String.raw`curl -X POST 'https://a.test/'\''; rm' \
  -H 'Content-Type: application/json' \
  -d '{"msgtype":"text","text":{"content":"it'\''s"}}'`,
  );
});

/**
 * Mounts a list of two webhooks under fake timers. The first reading succeeds and every later one
 * fails, and the first test call fails too.
 */
function startList() {
  vi.useFakeTimers();
  const [a, b] = [webhook('a'), webhook('b')];
  const service = Object.assign(new IncomingWebhookService(), {
    list: vi.fn().mockResolvedValueOnce([a, b]).mockRejectedValue(new Error('away')),
    update: vi.fn(async () => {}),
    test: vi.fn().mockRejectedValueOnce(new Error('away')),
    regenerate: async () => ({ url: '/secret' }),
  });
  const vm = new WebhookListVM({ channel: new Channel('ops', 2), isManager: true }, service);
  vm.didMount();
  return { vm, service, a, b };
}

it('says that it failed, also when a quiet reading has taken the place of the first one', async () => {
  const service = Object.assign(new IncomingWebhookService(), { list: () => Promise.reject(new Error('away')) });
  const vm = new WebhookListVM({ channel: new Channel('ops', 2), isManager: true }, service);
  vm.didMount();
  // Starts a second reading while the first is still under way; both fail.
  vm.renew();
  await vi.waitFor(() => expect(vm).toMatchObject({ loading: false, failed: true }));
});

it('runs one test at a time, and rests its webhook for three seconds even after a failure', async () => {
  const { vm, service, a, b } = startList();
  // The second call comes while the first is still running, so the service is expected to see one
  // call and b to remain free for a test.
  await Promise.all([vm.test(a), vm.test(b)]);
  await vi.advanceTimersByTimeAsync(2999);
  expect([service.test.mock.calls.length, vm.canTest(a), vm.canTest(b)]).toEqual([1, false, true]);
  // The last millisecond of the three seconds.
  vi.advanceTimersByTime(1);
  expect(vm.canTest(a)).toBe(true);
});

it('shows a saved switch although the list can’t be read again, and no address once the panel is gone', async () => {
  const { vm, a, b } = startList();
  // Only the first switch is expected to take effect: b is toggled while a is being saved and
  // keeps status 1. Any reading after that fails, so the new status of a can't come from the
  // service's list.
  await Promise.all([vm.toggle(a, false), vm.toggle(b, false)]);
  await vi.advanceTimersByTimeAsync(0);
  expect(vm).toMatchObject({ failed: false, items: [{ status: 0 }, { status: 1 }] });

  const reset = vm.regenerate(a);
  // Comes before the answer, so the address arrives when the panel is already gone.
  vm.didUnMount();
  await reset;
  expect(vm.pushUrls).toBeUndefined();
});

it('lets the list know of a webhook whose form was closed while it saved, and shows no address', async () => {
  const scope = { channel: new Channel('ops', 2), isManager: true };
  const editing: WebhookEditing = { scope, onClose: vi.fn(), onSaved: vi.fn(), onOutdated: vi.fn() };
  const service = Object.assign(new IncomingWebhookService(), { create: async () => ({ url: '/secret' }) });
  const form = new WebhookEditorVM(() => editing, service);
  form.didMount();
  // Runs up to the request before it returns, since even an untouched new form has a body to send.
  // The unmount on the next line therefore falls between the request and its answer.
  const saved = form.save();
  form.didUnMount();
  await saved;
  expect(editing.onOutdated).toHaveBeenCalledOnce();
  expect(editing.onSaved).not.toHaveBeenCalled();
});
