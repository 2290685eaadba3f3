// @vitest-environment node

import { SAMPLE_BOT, SAMPLE_SPACES } from '@service/sample/sampleIds';
import { serveSampleData } from '@service/testing/sampleService';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { signInAgainst } from '@/framework/testing/serviceApp';
import { resetApp } from '@/framework/testing/testApp';
import { isRetryable } from '@/im/services/insist';
import { testAgentMailbox } from '../testing/testMail';
import {
  normalizeMessagePage,
  requireAgentMailbox,
  requireAuthorizationApproval,
  requireDraftUpdateResponse,
  requireMailState,
  requireRegistrationView,
  resolveOutboundMode,
} from './answers';
import { resolveAgentMailboxBotNames } from './botNames';
import { getErrorMessage, isAmbiguousDraftSendFailure } from './failures';
import { resolveMailApiRoot } from './gatewayAddress';
import { MailService } from './mailService';

it.each([
  ['https://chat.test', 'https://api.test/v1/', 'https://chat.test/mail-api/webapi/v0'],
  ['https://app.local', 'https://api.test/some/v1/', 'https://api.test/v1/mail-gateway/webapi/v0'],
  ['null', ' https://api.test/v1/', 'https://api.test/v1/mail-gateway/webapi/v0'],
  [undefined, '/v1/', '/mail-api/webapi/v0'],
])('a page from %j with the service at %j asks %j', (origin, apiURL, root) => {
  expect(resolveMailApiRoot(origin, apiURL)).toBe(root);
});

// "auto" is no known mode, so the second row is decided by the flag, which is `false`. The first
// row has the same flag, yet its known mode wins.
it.each([
  [{ outboundMode: 'automatic_send', autoReplyEnabled: false }, 'automatic_send'],
  [{ outboundMode: 'auto', autoReplyEnabled: false }, 'manual_confirmation'],
  [{ autoReplyEnabled: true }, 'automatic_send'],
  [{}, 'manual_confirmation'],
])('reads %j as %s', (record, mode) => {
  expect(resolveOutboundMode(record)).toBe(mode);
});

describe('an answer that makes no sense is refused', () => {
  // Each row pairs one guard with answers that it must refuse. They are near misses, such as a
  // blank text, a number in place of a text, or "5" and 2.5 for a count, because these would slip
  // through a looser check.
  it.each([
    [requireMailState, [{ state: ' ' }, { state: 3 }, undefined]],
    [
      requireAgentMailbox,
      [
        { id: 'a', address: 'a@b', connectState: 'disabled' },
        { id: 1, address: 'a@b' },
      ],
    ],
    [requireRegistrationView, [undefined, 0, -1, 2.5, '5'].map((maxMailboxes) => ({ maxMailboxes }))],
    [
      requireDraftUpdateResponse,
      [{ id: ' ', draftVersion: 1 }, ...[0, 1.5, '2'].map((draftVersion) => ({ id: 'a', draftVersion }))],
    ],
    [requireAuthorizationApproval, [{ approved: 'true', mailboxId: 'a', outboundMode: 'automatic_send' }]],
  ])('by %o', (require, answers: unknown[]) => {
    // The pattern covers the message from start to end. A `TypeError` from reading a field of
    // `undefined` would also throw, but wouldn't pass as a refusal.
    for (const answer of answers) expect(() => require(answer)).toThrow(/^Invalid .* response$/);
  });

  it('but missing counts and domains are made up for', () => {
    const mailboxes = [testAgentMailbox('one')];
    // Only the limit is valid here. The count isn't whole and the domain is blank, so both must be
    // taken from the single mailbox in the list.
    const view = { maxMailboxes: 3, registeredCount: 3.5, addressDomain: ' ', mailboxes };
    expect(requireRegistrationView(view)).toMatchObject({ registeredCount: 1, addressDomain: 'agents.acme.test' });
    expect(requireRegistrationView({ maxMailboxes: 3 })).toMatchObject({ mailboxes: [], addressDomain: '' });
  });

  it('but a mail may have null for an empty list, and no end to what is shown in one line', () => {
    const [long, cut] = ['א'.repeat(90_000), 'א'.repeat(1000)];
    // `to` is null while `bcc` is missing altogether, and both must come out as empty lists. The
    // long text stands in a copy address, the subject and a file name, since each of them is cut
    // separately.
    const draft = { id: 'a', to: null, cc: [long], keywords: null, subject: long, attachments: [{ filename: long }] };
    const lists = { to: [], cc: [cut], bcc: [], keywords: [], attachments: [{ filename: cut }] };
    expect(normalizeMessagePage({ messages: [draft], total: 1 })).toMatchObject({
      messages: [{ id: 'a', subject: cut, ...lists }],
      total: 1,
    });
    expect(normalizeMessagePage({ messages: null, total: null })).toEqual({ messages: [], total: 0 });
  });
});

// The two verdicts are independent. 429 and 0 are worth repeating, yet neither leaves a doubt
// whether the draft went out. A 409 alone is certain, but with `draft_send_result_unknown` it
// isn't, because the code is looked at before the status. An error without any status counts as
// uncertain.
it.each([
  [{ status: 404 }, false, false],
  [{ status: 409 }, false, false],
  [{ status: 429 }, true, false],
  [{ status: 0 }, true, false],
  [{ status: 408 }, true, true],
  [{ status: 504 }, true, true],
  [{ status: 409, code: 'draft_send_result_unknown' }, false, true],
  [{ code: 'ERR_NETWORK' }, true, true],
  [undefined, true, true],
])('%j: a poll is repeated %j, a send is uncertain %j', (error, transient, ambiguous) => {
  expect([isRetryable(error), isAmbiguousDraftSendFailure(error)]).toEqual([transient, ambiguous]);
});

it('names a connected mailbox after its bot, or by what is known without the profile', async () => {
  const connected = (fields: object) =>
    testAgentMailbox('sales', { connectState: 'connected', botId: 'bot', ...fields });
  // It names a bot too, but is expected back unchanged, since only connected mailboxes are
  // renamed.
  const free = testAgentMailbox('free', { botId: 'bot' });
  const named = (mailboxes: ReturnType<typeof connected>[], profile: () => Promise<unknown>) =>
    resolveAgentMailboxBotNames(mailboxes, profile);
  const [unconnected, helper] = await named([free, connected({})], async () => ({ name: ' Helper ' }));
  expect([unconnected, helper?.agentName]).toEqual([free, 'Helper']);
  // The failed lookup must not reject the whole list. "Old name" is kept, whereas an `agentName`
  // equal to the bot's id is no name, so the part of the address before the "@" is taken: "sales".
  const unknown = await named([connected({ agentName: 'Old name' }), connected({ agentName: 'bot' })], async () => {
    throw new Error('Not found');
  });
  expect(unknown.map(({ agentName }) => agentName)).toEqual(['Old name', 'sales']);
});

describe('against the service', () => {
  const { service } = serveSampleData();
  beforeEach(() => signInAgainst(service(), 'ann', SAMPLE_SPACES.acme));
  afterEach(() => resetApp());

  it('reads, writes and sends', async () => {
    const [support] = await MailService.listAgentMailboxes();
    expect(support).toMatchObject({
      connectState: 'connected',
      botId: SAMPLE_BOT,
      outboundMode: 'manual_confirmation',
    });
    const ctx = support?.id ?? '';
    // Read before the first write, for the comparison after the sending.
    const state = await MailService.getState(ctx);
    const mail = {
      to: ['pat@example.test'],
      cc: [],
      bcc: [],
      subject: 'Plan',
      text: 'Draft',
      html: '',
      attachments: [],
    };
    await MailService.createDraft(ctx, mail);
    // `createDraft` hands back no id, so the draft has to be searched for. The search is in small
    // letters although the subject is "Plan".
    const found = await MailService.listMessages({ mailboxContextId: ctx, mailbox: 'Drafts', search: 'plan' });
    const id = found.messages?.[0]?.id ?? '';
    const updated = await MailService.updateDraft(ctx, id, { ...mail, text: 'Final' });
    await MailService.sendDraft(ctx, updated.id);
    // Read under the id from before the update: the sent mail is still found there, now with a
    // delivery.
    expect(await MailService.getMessage(ctx, id)).toMatchObject({ bodyText: 'Final', delivery: { total: 1 } });
    expect(await (await MailService.getRawMessage(ctx, id)).text()).toContain('Subject: Plan');
    expect(await MailService.getState(ctx)).not.toBe(state);

    const requests = await service().requests('mail-gateway/');
    // `sendDraft` got no version, so the request must have no body at all, not even an empty
    // object.
    expect(requests.find(({ path }) => path.endsWith('/send'))?.body).toBeUndefined();
    // `unread` wasn't given and must be absent from the query, while the default limit and offset
    // are sent along.
    expect(requests.find(({ path }) => path.endsWith('/messages'))?.query).toEqual({
      ...{ mailbox: 'Drafts', search: 'plan', limit: '30', offset: '0' },
    });
  });

  it('never lets an id or a code lead to another path', async () => {
    // Encoding leaves ".." as it is, and a URL would resolve it to the parent path. Hence it is
    // refused before a request is made.
    await expect(MailService.deleteMessage('ctx', '..')).rejects.toThrow('Invalid path segment');
    await expect(MailService.getAgentAuthorization('..', 'acme')).rejects.toThrow('Invalid path segment');
    // Slashes can be encoded, so this id does reach the service, as the single segment
    // `x%2F..%2Fy`, and simply isn't found there.
    await expect(MailService.getMessage('a/../b', 'x/../y')).rejects.toMatchObject({ status: 404 });
    expect((await service().requests('mail-gateway/')).at(-1)?.path).toContain('x%2F..%2Fy');
  });

  it('passes on why a call was refused, and says in its own words that the service has failed', async () => {
    // Turns the rejection into the text that a user would see, so both cases below compare plain
    // strings.
    const reason = () => MailService.getState('ctx').catch((error: unknown) => getErrorMessage(error, 'fallback'));
    expect(await reason()).not.toBe('fallback');
    // From 500 on, `getErrorMessage` ignores the reason in the error and gives the fallback.
    await service().fault({ path: 'mail-gateway/', status: 503 });
    expect(await reason()).toBe('fallback');
  });
});
