/*
 * Tests the mail gateway over HTTP, in the way its page uses it. `callAs` signs a user in and
 * sends requests for a space, `open` binds those to one mailbox, and before each test `support`
 * and `alerts` are opened anew as two mailboxes of Ann's. Mail from outside comes in through
 * `service().mail`, and the tests then look at what the folders, threads and drafts of the two
 * mailboxes hold. Many expected numbers are those of the sample data plus what the test has added.
 */
import { beforeEach, expect, expectTypeOf, it, vi } from 'vitest';
import type { JsonObject } from '@/imClient/frames';
import type * as wire from '@/mail/gateway/records';
import { SAMPLE_SPACES } from '../sample/sampleIds';
import { serveSampleData } from '../testing/sampleService';
import { text } from '../testing/testSocket';
import { MAX_MAIL_BYTES } from './attachments';
import type { authorizationRecord } from './authorizations';
import type { mailboxRecord } from './mailboxes';
import type { deliveryRecord, mailRecord } from './mailRecords';
import type { ruleRecord } from './mailRules';

/**
 * The tests count on untouched sample data: one of them deletes the alerts mailbox, and the next
 * ones use it again.
 */
const { service, as } = serveSampleData();

const SUPPORT = 'support@agents.acme.test';
const ALERTS = 'alerts@agents.acme.test';

/** Calls the gateway as its page does, for the mailbox with this address. */
async function callAs(uid: string, spaceId: string = SAMPLE_SPACES.acme, root = 'v1/mail-gateway') {
  const { token } = await service().signIn(uid);
  // Gives the bare response, for answers that are no JSON. An empty mailbox id is for requests
  // that concern the user and not one mailbox.
  async function send(method: string, path: string, body?: unknown, mailboxId = '') {
    const headers = { token, 'x-space-id': spaceId, 'x-zuno-mailbox-id': mailboxId };
    const url = `${service().origin}/${root}/webapi/v0/${path}`;
    return fetch(url, { method, headers, body: body === undefined ? undefined : JSON.stringify(body) });
  }
  async function call<T = JsonObject>(method: string, path: string, body?: unknown, mailboxId?: string): Promise<T> {
    const response = await send(method, path, body, mailboxId);
    const answer = await response.json();
    // The error carries status and code as fields, which is what `refused` compares.
    if (!response.ok) throw Object.assign(new Error(answer.msg), { status: response.status, code: answer.error.code });
    return answer;
  }
  const mailboxes = async () => (await call<wire.AgentMailboxRegistrationView>('GET', 'agent-mailboxes')).mailboxes;
  return { send, call, mailboxes };
}

/** Reads and writes the mail of one of Ann's mailboxes. */
async function open(address: string, root?: string) {
  const ann = await callAs('ann', SAMPLE_SPACES.acme, root);
  // An address that Ann doesn't have gives an empty id and no error here; the requests that follow
  // would show it.
  const id = (await ann.mailboxes()).find((mailbox) => mailbox.address === address)?.id ?? '';
  // Binds the HTTP method and the mailbox, and leaves the type of the answer to each call.
  const method =
    (name: string) =>
    <T = JsonObject>(path: string, body?: unknown) =>
      ann.call<T>(name, path, body, id);
  const get = method('GET');
  // `mailbox` is the name of a folder here, such as "Inbox"; the mailbox itself travels in the
  // header.
  const list = async (mailbox: string, query = {}) =>
    (await get<{ messages: wire.MailMessage[] }>(`messages?${new URLSearchParams({ mailbox, ...query })}`)).messages;
  return {
    ...{ id, ann, get, list, post: method('POST'), patch: method('PATCH'), delete: method('DELETE') },
    // Relies on lists having the newest mail first. It is fetched again by its id, since the
    // records of a list lack the body.
    newest: async (folder: string) => get<wire.MailMessage>(`messages/${(await list(folder))[0]?.id}`),
    bytes: async (path: string) => Buffer.from(await (await ann.send('GET', path, undefined, id)).arrayBuffer()),
  };
}

let support: Awaited<ReturnType<typeof open>>;
let alerts: typeof support;
beforeEach(async () => {
  [support, alerts] = [await open(SUPPORT), await open(ALERTS)];
});

// The compiler checks this one, since the service can't import the page's records.
it('answers in the records that the page reads', () => {
  // These lines do nothing at run time. A field that the service drops or retypes shows up when
  // the types are checked.
  expectTypeOf<ReturnType<typeof mailRecord>>().toExtend<wire.MailMessage>();
  expectTypeOf<ReturnType<typeof deliveryRecord>>().toExtend<wire.MailDelivery>();
  expectTypeOf<ReturnType<typeof mailboxRecord>>().toExtend<wire.AgentMailbox>();
  expectTypeOf<ReturnType<typeof authorizationRecord>>().toExtend<wire.AgentAuthorization>();
  expectTypeOf<ReturnType<typeof ruleRecord>>().toExtend<wire.MailRule>();
});

/**
 * A complete mail to one outside address. Tests spread it and replace only the fields they are
 * about.
 */
const MAIL = {
  to: ['pat@example.test'],
  cc: [],
  bcc: [],
  subject: 'Hello',
  text: 'Hi there',
  html: '',
  attachments: [],
};
const file = (name: string, content: string) => ({
  filename: name,
  contentType: 'text/plain',
  content: Buffer.from(content).toString('base64'),
});
/**
 * Without a code only the status is compared, as the code is then left out of the expected object.
 */
const refused = (status: number, code?: string) => expect.objectContaining({ status, ...(code && { code }) });

it('lists, searches and counts by folder, and raises the state with every change', async () => {
  const { mailboxes } = await support.get<{ mailboxes: wire.Mailbox[] }>('mailboxes');
  const totals = mailboxes.map(({ name, total, unread }) => [name, total, unread]);
  expect(totals).toEqual([
    ['Inbox', 65, 5],
    ['Starred', 2, 0],
    ['Drafts', 3, 0],
    ['Sent', 4, 0],
    ['Archive', 1, 0],
    ['Junk', 1, 1],
    ['Trash', 0, 0],
  ]);
  expect(await alerts.list('Inbox')).toEqual([]);

  // Offset 1 skips the newest unread mail. The total still counts all five, though the page holds
  // two.
  const page = await support.get<wire.MailMessagePage>('messages?mailbox=Inbox&unread=true&limit=2&offset=1');
  expect(page).toMatchObject({ total: 5, messages: [{ subject: '离线地图下载到一半就停了' }, {}] });
  expect(page.messages?.[0]).not.toHaveProperty('bodyText');
  expect(await support.list('Inbox', { search: 'RIDGE walk' })).toMatchObject([{ from: 'letter@wardens.test' }]);

  const { state } = await support.get('state');
  const [mail] = await support.list('Inbox');
  // Starring makes three, and unstarring brings the count back to the two of the sample data. The
  // second request writes the flag in lower case, so keywords have to match in any case.
  await support.patch(`messages/${mail?.id}`, { addKeywords: ['\\Seen', '\\Flagged'], removeKeywords: [] });
  expect((await support.list('Starred'))[0]).toMatchObject({ id: mail?.id, unread: false });
  await support.patch(`messages/${mail?.id}`, { removeKeywords: ['\\flagged'] });
  expect(await support.list('Starred')).toHaveLength(2);
  expect((await support.get('state')).state).not.toBe(state);
});

it('delivers at once within the service, and reports how the others fared', async () => {
  const to = [ALERTS, 'pat@example.test', 'reject@example.test'];
  const attachments = [file('note.txt', 'bytes')];
  // The same recipients with display names, one of them with a comma inside quotes, which must not
  // split the entry in two.
  const named = [`"Alerts, Acme" <${ALERTS}>`, 'pat@example.test <pat@example.test>', 'reject@example.test'];
  await support.post('messages', { ...MAIL, to: named, bcc: ['<Echo@example.test>'], attachments });
  const arrived = await alerts.newest('Inbox');
  // The names are gone from the addresses, and the recipient sees no trace of the blind copy.
  expect(arrived).toMatchObject({ from: SUPPORT, to, bodyText: 'Hi there', unread: true, bcc: [] });
  expect(String(await alerts.bytes(`messages/${arrived.id}/attachments/1`))).toBe('bytes');

  const { id, delivery } = await support.newest('Sent');
  // Four recipients, the blind copy included. The one within the service has its mail already; the
  // three outside take a while.
  expect(delivery).toEqual({ status: 'sending', total: 4, delivered: 1 });
  const report = () => support.get<wire.MailDelivery>(`messages/${id}/delivery`);
  await vi.waitFor(async () => expect((await report()).status).toBe('partially_delivered'), 3000);
  // Index 2 is the address that gets rejected, so recipients are reported in the order of the "to"
  // field.
  expect((await report()).recipients[2]).toMatchObject({
    reasonCode: 'recipient_server_rejected',
    technicalDetail: expect.stringContaining('550'),
  });
  // Looked up in the support mailbox with the thread id seen by alerts, so both sides share the
  // id. The echo address has written back and its answer joined the same thread.
  const thread = await support.get<{ messages: wire.MailMessage[] }>(`threads/${arrived.threadId}`);
  expect(thread.messages).toMatchObject([{ id }, { from: 'Echo@example.test', subject: 'Re: Hello' }]);
});

/**
 * Hard cases for turning HTML into text: a title and a comment with ">" in it, which must vanish,
 * a hundred runs of invisible filler, nested table cells, line breaks that mean nothing outside
 * `pre`, and character references. "&amp;lt;" may be decoded only once, and "&constructor;" is a
 * name found on every plain object but is no reference. The last three numbers, zero, half a
 * surrogate pair and one past the highest code point, stand for no character.
 */
const NEWSLETTER = `<head><title>x</title></head><!-- x > x -->
<div style="display:none">News ${'&zwnj;&nbsp;&#8199;&#x200C;&#847; '.repeat(100)}</div>
<table>
  <tr>
    <td>&nbsp;</td>
  </tr>
  <tr>
    <td><p>Hi <b>A</b>nn,<br><br>it&#8217;s
      &lt;5 &uuml; &#x20AC;&amp;lt; &constructor;&#0;&#xD83D;&#1114112;</p></td>
    <td><pre>  if (x)\n    y()</pre></td>
  </tr>
</table>`;

it('takes recipients and thread of an answer from its source, and passes text and attachments on', async () => {
  const { ids } = await service().mail({
    to: ALERTS,
    from: 'pat@example.test',
    subject: 'Plan',
    html: NEWSLETTER,
    attachments: [file('a', '1')],
  });
  const [id] = ids;
  const source = await alerts.get<wire.MailMessage>(`messages/${id}`);
  // The preview is one line, and without the filler the real text follows right after "News".
  expect(source.preview).toMatch(/^News Hi Ann, it’s <5 /);
  // No recipient is given, so it has to come from the sender of the source, as subject and thread
  // do.
  await alerts.post(`messages/${id}/reply`, { text: 'Yes', html: '', attachments: [] });
  expect(await alerts.newest('Sent')).toMatchObject({
    to: ['pat@example.test'],
    subject: 'Re: Plan',
    threadId: source.threadId,
  });
  // The source's file comes first and the new one after it.
  await alerts.post(`messages/${id}/forward`, { to: [SUPPORT], text: 'Look', html: '', attachments: [file('b', '2')] });
  const forwarded = await support.newest('Inbox');
  expect(forwarded).toMatchObject({
    subject: 'Fwd: Plan',
    bodyText: expect.stringMatching(/^Look\n.*From: pat@example.test/s),
    attachments: [{ filename: 'a' }, { filename: 'b' }],
  });
  // "&lt;" is left from the double reference, the unknown name stays as written, and each
  // impossible number becomes a replacement character. The indentation in `pre` survives.
  const lines = ['News', 'Hi Ann,', '', 'it’s <5 ü €&lt; &constructor;\ufffd\ufffd\ufffd', '  if (x)', '    y()'];
  expect(forwarded.bodyText?.split('\n').slice(-7)).toEqual(['', ...lines]);

  const [last] = await support.list('Inbox', { search: 'hut weekend' });
  await support.post(`messages/${last?.id}/reply-all`, { text: 'Enjoy!', html: '', attachments: [] });
  // The sender and the other recipients, without the support address itself, which would otherwise
  // write to itself.
  const others = ['rosa@example.test', 'pat@example.test', 'emil@example.test'];
  expect((await support.newest('Sent')).to).toEqual(others);
});

it('sends each version of a draft once, and an agent’s only in the version that was seen', async () => {
  const draft = async (search: string) => (await support.list('Drafts', { search }))[0];
  // One draft is an agent's text held for approval, the other the owner's own, which may be sent
  // without a version.
  const [held, written] = [await draft('invoice'), await draft('what is new')];
  const id = held?.id;
  expect(held?.policy).toMatchObject({ draftVersion: 1, source: 'inbound_auto_reply', reasons: [{}] });
  expect((await draft('dark theme'))?.agentDraft).toMatchObject({ draftType: 'agent_reply_draft' });

  const conflict = refused(409, 'draft_version_conflict');
  // Without a version nobody can tell which text the owner has seen, so the agent's draft is
  // refused.
  await expect(support.post(`drafts/${id}/send`)).rejects.toEqual(conflict);
  expect(await support.patch(`drafts/${id}`, { ...MAIL, draftVersion: 1 })).toEqual({ id, draftVersion: 2 });
  expect((await support.get<wire.MailMessage>(`messages/${id}`)).policy).toMatchObject({ draftVersion: 2 });
  // The edit has raised the version to 2, so an approval of version 1 no longer counts.
  await expect(support.post(`drafts/${id}/send`, { draftVersion: 1 })).rejects.toEqual(conflict);
  // The second request succeeds without sending: Sent grows from 4 to 5, not to 6.
  for (const _ of [1, 2]) await support.post(`drafts/${id}/send`, { draftVersion: 2 });
  expect(await support.list('Sent')).toHaveLength(5);
  await expect(support.patch(`drafts/${id}`, { ...MAIL, draftVersion: 2 })).rejects.toEqual(refused(409));

  // Half an address may be saved while somebody is still typing. It is checked on sending, and the
  // refused draft stays, so two of the three are left.
  await support.patch(`drafts/${written?.id}`, { ...MAIL, to: ['half'] });
  await expect(support.post(`drafts/${written?.id}/send`)).rejects.toThrow('not an e-mail address: half');
  expect(await support.list('Drafts')).toHaveLength(2);
});

it('lets the agent answer as far as its owner allows, and never an automatic mail', async () => {
  const write = (subject: string) => service().mail({ to: SUPPORT, from: ALERTS, subject });
  await write('One');
  // At first the answer only waits as a draft.
  expect(await support.newest('Drafts')).toMatchObject({ to: [ALERTS], agentDraft: { draftVersion: 1 } });

  await support.ann.call('PATCH', `agent-mailboxes/${support.id}/automation`, { outboundMode: 'automatic_send' });
  await write('Two');
  expect((await alerts.newest('Inbox')).subject).toBe('Re: Two');
  // The word "invoice" holds an answer back for review, even where the mailbox may send by itself.
  await write('Your invoice');
  expect(await support.newest('Drafts')).toMatchObject({ subject: 'Re: Your invoice', policy: { draftVersion: 1 } });
  await alerts.post('messages', { ...MAIL, to: [SUPPORT] });
  // "Re: Two" and the answer to the mail just posted. If automatic answers were themselves
  // answered, the two mailboxes would go on writing to each other.
  expect(await alerts.list('Inbox')).toHaveLength(2);
  // Four from the sample data and the two automatic answers; the held one is not among them.
  expect(await support.list('Sent')).toHaveLength(6);
});

it('forwards what a rule matches, once, and from a changed rule no more', async () => {
  const rules = `agent-mailboxes/${support.id}/rules`;
  const arrive = (from: string, subject: string) => service().mail({ to: SUPPORT, from, subject });
  const condition = (value: string, operator = 'contains') => ({ field: 'subject', operator, value });
  // Both conditions must hold. "No snow" passes, while "Old snow" fails the second, whatever the
  // case of its letters.
  const fields = { name: 'Snow', conditions: [condition('snow'), condition('old', 'not_contains')] };
  const rule = await support.ann.call('POST', rules, { ...fields, forwardTargets: [ALERTS] });
  // This rule points back at the support mailbox. If forwarded mail were forwarded again, the two
  // rules would pass one mail round without end, and alerts would hold more than one.
  const back = { name: 'Back', conditions: [condition('snow')], forwardTargets: [SUPPORT] };
  await support.ann.call('POST', `agent-mailboxes/${alerts.id}/rules`, back);

  await arrive('Warnings@avalanche.test', 'No snow');
  await arrive('pat@example.test', 'Old snow');
  // The forwarding mailbox is named as the one that sent it, and the first sender is kept beside
  // it.
  expect(await alerts.list('Inbox')).toMatchObject([
    { originalFrom: 'Warnings@avalanche.test', sentBy: SUPPORT, subject: 'No snow' },
  ]);
  // The mail that follows would match in its subject, so only the switched-off rule keeps it from
  // being forwarded.
  await support.ann.call('PATCH', `${rules}/${rule.id}`, { enabled: false });
  await arrive('pat@example.test', 'Snow');
  expect(await alerts.list('Inbox')).toHaveLength(1);

  // No condition, a target that is no address, two addresses in one entry, too many conditions,
  // and a blank name.
  const wrong = [
    { conditions: [] },
    { forwardTargets: ['nonsense'] },
    { forwardTargets: [`Alerts <${ALERTS}> Support <${SUPPORT}>`] },
    { conditions: Array(6).fill(condition('x')) },
    { name: ' ' },
  ];
  for (const change of wrong) {
    await expect(support.ann.call('PATCH', `${rules}/${rule.id}`, change)).rejects.toEqual(refused(400));
  }
  expect((await support.ann.call<{ rules: unknown[] }>('GET', rules)).rules[1]).toMatchObject({
    matchFrom: 'warnings@avalanche.test',
  });
});

it('trusts a sender whose mail was no junk, and throws away in two steps', async () => {
  const arrive = () => service().mail({ to: ALERTS, from: 'pat@example.test', junk: true });
  const { ids } = await arrive();
  expect(await alerts.list('Junk')).toHaveLength(1);
  await alerts.post(`messages/${ids[0]}/not-junk`, {});
  // This mail is marked as junk as well, but its sender is trusted by now, so it joins the first
  // one in the inbox.
  await arrive();
  expect(await alerts.list('Inbox')).toHaveLength(2);

  // The first delete moves the mail to the trash, and the second removes it for good.
  await alerts.delete(`messages/${ids[0]}`);
  expect(await alerts.list('Trash')).toHaveLength(1);
  await alerts.delete(`messages/${ids[0]}`);
  await expect(alerts.get(`messages/${ids[0]}`)).rejects.toEqual(refused(404));
});

it('writes a raw mail whose headers nobody can add to', async () => {
  // A line break followed by what looks like a header. Written out as it is, it would add a
  // recipient line to the raw mail.
  const subject = '你好\r\nBcc: spy@example.test';
  const { ids } = await service().mail({
    to: ALERTS,
    from: 'pat@example.test',
    subject,
    html: '<p>x</p>',
    attachments: [file('é\n.txt', 'body')],
  });
  const raw = String(await alerts.bytes(`messages/${ids[0]}/raw`));
  expect(raw).not.toMatch(/^Bcc/m);
  // The line break is inside the encoded word, where it can't end the header. This word stops
  // after ten characters, which are 14 bytes, and the rest must follow in further words.
  expect(raw).toContain(`Subject: =?UTF-8?B?${Buffer.from('你好\r\nBcc: s').toString('base64')}?=`);
  // The file name is percent-encoded, its line break as "%0A". "Ym9keQ==" is "body" in Base64.
  expect(raw).toMatch(/^Content-Disposition: attachment; filename\*=UTF-8''%C3%A9%0A.txt\r\n\r\nYm9keQ==\r\n--/m);
});

it('shows a mailbox to its owner alone, in its own space', async () => {
  // Another user in the same space, and the owner in another space: both user and space have to
  // fit.
  const strangers = [await callAs('bo'), await callAs('ann', SAMPLE_SPACES.blueLab)];
  for (const { call, mailboxes } of strangers) {
    expect(await mailboxes()).toEqual([]);
    await expect(call('GET', 'state', undefined, support.id)).rejects.toEqual(refused(404));
    await expect(call('DELETE', `agent-mailboxes/${alerts.id}`)).rejects.toEqual(refused(404));
  }
});

it('makes mailboxes up to the limit, and never an address twice', async () => {
  const create = (localpart: string) => support.ann.call<wire.AgentMailbox>('POST', 'agent-mailboxes', { localpart });
  const remove = (id: string) => support.ann.call('DELETE', `agent-mailboxes/${id}`);
  // Too short, reserved, two dots in a row, a hyphen in front, a letter outside ASCII, and one
  // character over 64.
  for (const name of ['abcd', 'admin', 'a..bcd', '-orders', 'órders', 'a'.repeat(65)]) {
    await expect(create(name)).rejects.toEqual(refused(400));
  }
  // Spaces around the name are cut off and capitals made small before it is checked.
  expect(await create(' Orders ')).toMatchObject({ address: 'orders@agents.acme.test', connectState: 'unconnected' });
  // The name is fine here, as its success below shows; it is the number of mailboxes that stands
  // in the way.
  await expect(create('fourth')).rejects.toEqual(refused(409));
  await expect(remove(support.id)).rejects.toEqual(refused(403));
  await remove(alerts.id);
  // Deleting makes room for another mailbox but doesn't free the address, so later mail to it
  // can't reach a new one.
  await expect(create('alerts')).rejects.toThrow('used before');
  expect(await create('fourth')).toMatchObject({ deletable: true });
});

it('connects a bot that was sent the setup prompt, once its owner has approved', async () => {
  // The bot gets its command as an ordinary chat message, with other text in front of it.
  const prompt = `Please connect.\n\nzuno-cli --space ${SAMPLE_SPACES.acme} mail auth login --mailbox ${ALERTS}`;
  const ann = await as('ann');
  await (await ann.connect()).send('helper', 1, text(prompt));
  const answer = async () => String((await ann.history('helper', 1)).at(-1)?.payload?.content);
  // The bot answers some time after the message was acknowledged, so its last message is read
  // until the link is there.
  await vi.waitFor(async () => expect(await answer()).toContain('/mail/authorize?'));
  const link = new URL(/http\S+/.exec(await answer())?.[0] ?? '');
  expect([link.origin, link.searchParams.get('mailbox')]).toEqual([service().origin, ALERTS]);

  const path = `agent-auth/requests/${link.searchParams.get('code')}`;
  const choice = { mailboxId: alerts.id, outboundMode: 'automatic_send' };
  // The code alone gives no right: the request must be opened by the bot's owner, in the space it
  // was made for.
  for (const stranger of [await callAs('bo'), await callAs('ann', SAMPLE_SPACES.blueLab)]) {
    await expect(stranger.call('GET', path)).rejects.toEqual(refused(404));
    await expect(stranger.call('POST', `${path}/approve`, choice)).rejects.toEqual(refused(404));
  }
  const status = async () => (await support.ann.call<wire.AgentAuthorization>('GET', path)).request.status;
  expect(await status()).toBe('pending');
  // A repeated approval with the same choice succeeds, as the first answer may have been lost.
  // Another mailbox under the same code is a conflict.
  for (const _ of [1, 2]) {
    expect(await support.ann.call('POST', `${path}/approve`, choice)).toEqual({ approved: true, ...choice });
  }
  const other = { ...choice, mailboxId: support.id };
  await expect(support.ann.call('POST', `${path}/approve`, other)).rejects.toEqual(refused(409));
  // The bot picks the approval up about a second later, which is as long as `waitFor` waits by
  // default, hence the longer limit.
  await vi.waitFor(async () => expect(await status()).toBe('exchanged'), 3000);
  expect((await support.ann.mailboxes())[1]).toMatchObject({
    connectState: 'connected',
    agentName: 'Helper',
    outboundMode: choice.outboundMode,
  });
});

it('takes no approval of a request that was denied or has expired', async () => {
  for (const action of ['deny', 'expire'] as const) {
    // Each round starts a request of its own; the action names no code and so falls on the bot's
    // last one. A denied request is no longer pending, and an expired one is past its end: both
    // give 409.
    const { code } = await service().mailAuth({ action: 'start', bot: 'helper', space_id: SAMPLE_SPACES.acme });
    await service().mailAuth({ action, bot: 'helper' });
    const choice = { mailboxId: alerts.id, outboundMode: 'automatic_send' };
    await expect(support.ann.call('POST', `agent-auth/requests/${code}/approve`, choice)).rejects.toEqual(refused(409));
  }
});

it('answers under the page’s own origin too, with one log that holds no files', async () => {
  const page = await open(ALERTS, 'mail-api');
  // The fault is set on the gateway's path but hits the request under the other root, so both
  // share one path inside the service. It counts once, and the next request gets its normal
  // answer.
  await service().fault({ path: 'mail-gateway/webapi/v0/state', status: 503, times: 1 });
  await expect(page.get('state')).rejects.toEqual(refused(503));
  await expect(page.get('none')).rejects.toEqual(refused(404));

  const size = 5 * 1024 * 1024;
  const content = Buffer.alloc(size, 'a').toString('base64');
  await page.post('drafts', { ...MAIL, attachments: [{ ...file('big', ''), content }] });
  expect((await page.newest('Drafts')).attachments).toMatchObject([{ size }]);
  const [logged] = await service().requests('mail-gateway/webapi/v0/drafts');
  // The file is about seven million characters long in Base64, so a log entry under 2000 can't
  // contain it.
  expect(JSON.stringify(logged).length).toBeLessThan(2000);
  // The text alone fills the limit, and the JSON around it goes over.
  await expect(page.post('drafts', { ...MAIL, text: 'x'.repeat(MAX_MAIL_BYTES) })).rejects.toEqual(refused(413));
  const { call } = await callAs('ann');
  // The content has to be bare Base64; a data URL is refused, though its end would decode.
  await expect(
    call('POST', 'messages', { ...MAIL, attachments: [{ ...file('x', ''), content: 'data:;base64,eA==' }] }, alerts.id),
  ).rejects.toEqual(refused(400));
});
