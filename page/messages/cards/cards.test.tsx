/*
 * Covers the cards and notices of a chat: what may be forwarded and in which form, how a card's
 * action is submitted, and where pressing a summary, contact, invitation or thread leads. Content
 * is decoded from a payload much as it would arrive, and rendered or handed to the forwarding
 * code. `startCellPage` sets up the app and its faked answers, and `learnPerson` and
 * `learnChannel` supply information later, so that redrawing can be checked.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { t } from '@/framework/text/i18n';
import { InteractiveCardForwardBlockedError } from '@/im/conversation/sending/mergeforward';
import { isSummaryTipContent } from '@/im/services/messageClasses';
import { threadChannel } from '@/im/threads/archiveState';
import { PlainTextContent } from '@/imClient/contents';
import { textReader } from '../digest/textReader';
import { Card } from '../invitations/cardContent';
import { CardCell, JoinOrganizationCell } from '../invitations/cells';
import { JoinOrganizationContent } from '../invitations/joinOrganizationContent';
import { SummaryNotifyCell } from '../summary/noticeCells';
import { SummaryCardCell } from '../summary/SummaryCardCell';
import { SummaryCardContent } from '../summary/summaryCardContent';
import { SummaryNotifyContent } from '../summary/summaryNotifyContent';
import { SummaryTipContent } from '../summary/summaryTipContent';
import { decoded, learnChannel, learnPerson, startCellPage } from '../testing/cellPage';
import { fakeContext, fakeMessage } from '../testing/fakeContext';
import { ThreadCreatedCell } from '../threads/ThreadCreatedCell';
import { ThreadCreatedContent } from '../threads/threadCreatedContent';
import { isRetryableCardActionError, submitCardAction } from './cardActions';
import { getEffectiveContent, SummaryCardForwardBlockedError } from './forwarding';
import { InteractiveCardContent } from './interactiveCardContent';

const press = (name: string | RegExp) => fireEvent.click(screen.getByRole('button', { name }));
const card = (document: object) => decoded(new InteractiveCardContent(), { card: document });

// The input or submit action sits in a different place each time: inside a table cell, on a
// column, and among the card's own actions. A search of the top level alone would let the first
// two through.
it.each([
  { body: [{ rows: [{ cells: [{ items: [{ type: 'Input.ChoiceSet' }] }] }] }] },
  { body: [{ columns: [{ selectAction: { type: 'Action.Submit' } }] }] },
  { actions: [{ type: 'Action.Submit' }] },
])('refuses to forward the card %j', (document) => {
  expect(() => getEffectiveContent(fakeMessage(card(document)).message)).toThrow(InteractiveCardForwardBlockedError);
});

it('names the trusted origin of a forwarded card, and leaves that of an unknown sender alone', () => {
  startCellPage();
  const content = card({ actions: [{ type: 'Action.OpenUrl' }] });
  // Nothing is known of this sender yet, so the very same content object comes back without an
  // origin.
  const fromBot = fakeMessage(content, { fromUID: 'helper' }).message;
  expect(getEffectiveContent(fromBot)).toBe(content);

  learnPerson('helper', 'Helper', { robot: 1 });
  // Forwarded twice, first from the bot and then from a person. The origin must stay the bot and
  // not become the one who passed it on.
  const again = getEffectiveContent(fakeMessage(getEffectiveContent(fromBot), { fromUID: 'tess' }).message);
  expect(again.encodePayload()).toMatchObject({ type: 17, card: content.card, forwarded_from_uid: 'helper' });
  // The origin is written on a copy, as the original still belongs to the message in the chat.
  expect(content.encodeJSON()).not.toHaveProperty('forwarded_from_uid');
});

it('forwards a quote without its place, which means another message in another chat', () => {
  const reply = {
    messageID: '7',
    messageSeq: 7,
    fromUID: 'li',
    fromName: 'Li',
    content: new PlainTextContent('when?'),
  };
  const { message } = fakeMessage(Object.assign(new PlainTextContent('now'), { reply }));
  // The sequence number 7 counts within the old chat. It becomes 0, while the name and the quoted
  // words travel along.
  expect(getEffectiveContent(message).encodePayload()).toMatchObject({
    content: 'now',
    reply: { message_seq: 0, from_name: 'Li', payload: { content: 'when?' } },
  });
  // The reply on the shown message stays the same object, so its quote still leads to its place
  // there.
  expect(message.content.reply).toBe(reply);
});

it('submits an action under a new token each time, and tells a busy service from a refusal', async () => {
  // The answers are handed out in this order, one for each submission.
  const answers = [200, 409, 503, 400].map((status) => Response.json({ replay: 1 }, { status }));
  const { fetch } = startCellPage({ '/v1/message/card/action': () => answers.shift() as Response });
  const submit = () =>
    submitCardAction({ messageId: '9', channelId: 'team', channelType: 2, actionId: 'ok', inputs: { a: '1' } });

  // The answer does not mention acceptance, and only an explicit false counts as a refusal. Its
  // `replay` of 1 is turned into true.
  expect(await submit()).toEqual({ accepted: true, replay: true });
  // The rejection is caught by the classifier itself, so the awaited value is its verdict: 409 and
  // 503 may be tried again, 400 may not.
  for (const retryable of [true, true, false]) expect(await submit().catch(isRetryableCardActionError)).toBe(retryable);
  const bodies = fetch.mock.calls.map(([, init]) => JSON.parse(String(init?.body)));
  expect(bodies[0]).toMatchObject({ message_id: '9', channel_id: 'team', action_id: 'ok', inputs: { a: '1' } });
  // Four submissions of the same action need four tokens, even those that follow a failure.
  expect(new Set(bodies.map((body) => body.client_token)).size).toBe(4);
});

it('opens a summary or its shared copy through the hooks, and forwards no shared copy', () => {
  startCellPage();
  const context = fakeContext();
  const day = '2026-03-05T12:00:00';
  const payload = { task_id: '42', space_id: 'A', preview: 'p', source_count: 3, summary_mode: 2 };
  const summary = (more: object) => fakeMessage(decoded(new SummaryCardContent(), { ...payload, ...more }));
  const own = summary({ time_range_start: day, time_range_end: day, total_msg_count: 7 });
  const { rerender } = render(<SummaryCardCell message={own} context={context} />);
  screen.getByText('3 members');
  // The range starts and ends on the same day, so that day is written once.
  screen.getByText('Mar 5 · 7 messages');

  const hooks = { openSummaryDetail: vi.fn(), openSummarySharePreview: vi.fn(), openSummaryShareDetail: vi.fn() };
  // The hooks are put in place after the first drawing, so the card has to look them up when it is
  // pressed.
  Object.assign(ZERuv, hooks);
  press('View full summary');
  const shared = summary({ share_id: 's1' });
  rerender(<SummaryCardCell message={shared} context={context} />);
  press('View all');
  press('View summary details');
  // The task id comes as the string "42" and reaches the hook as a number. Being called only once
  // also shows that the buttons of the shared copy use their own two hooks.
  expect(hooks.openSummaryDetail).toHaveBeenCalledExactlyOnceWith(42, 'A');
  expect(hooks.openSummarySharePreview).toHaveBeenCalledExactlyOnceWith('s1', 'A', context.channel());
  expect(hooks.openSummaryShareDetail).toHaveBeenCalledExactlyOnceWith('s1', 'A', context.channel());
  expect(() => getEffectiveContent(shared.message)).toThrow(SummaryCardForwardBlockedError);
});

it('names in a summary notice the sender of the message, as soon as they are known', () => {
  startCellPage();
  // `from_uid` is not the sender of the message, who is tess. The trimmed name in the payload
  // serves only until her information arrives.
  const content = decoded(new SummaryNotifyContent(), { from_uid: 'sam', from_name: ' T. ' });
  render(<SummaryNotifyCell message={fakeMessage(content)} context={fakeContext()} />);
  screen.getByText('T. summarized the chat');
  learnPerson('tess', 'Tess Vale');
  screen.getByText('Tess Vale summarized the chat');
});

it('writes a summary tip that the receiving conversation recognises', () => {
  // The uid is trimmed and a missing name becomes an empty string, so the entry keeps both fields.
  const payload = new SummaryTipContent().setSender(' sam ', undefined).encodePayload();
  expect(payload).toMatchObject({ type: 2000, extra: [{ uid: 'sam', name: '' }] });
  expect(isSummaryTipContent(payload)).toBe(true);
});

it('leads from a contact card to the person and from an invitation to its page', () => {
  startCellPage();
  const host = { showUserInfo: vi.fn(), showJoinOrgInfo: vi.fn() };
  Object.assign(ZERuv.shared, { baseContext: host });
  const context = fakeContext();
  const person = decoded(new Card(), { uid: 'li', name: 'Li', vercode: 'v' });
  const invitation = { code: 'c', inviter: 'ann', inviter_name: 'Ann', org_id: 'o', org_name: 'Acme' };
  render(<CardCell message={fakeMessage(person)} context={context} />);
  render(
    <JoinOrganizationCell
      message={fakeMessage(decoded(new JoinOrganizationContent(), invitation))}
      context={context}
    />,
  );
  press('Li');
  press('Ann invited you to join Acme');
  expect(host.showUserInfo).toHaveBeenCalledExactlyOnceWith('li', context.channel(), 'v');
  // The order is organization, inviter, code, which is not the order of the payload.
  expect(host.showJoinOrgInfo).toHaveBeenCalledExactlyOnceWith('o', 'ann', 'c');
});

// A thread may be gone although the request succeeds: status 3 in an answer of 200 says so. For
// the failures the status column goes unused, since their body is empty.
it.each([
  [200, 2, undefined],
  [200, 3, 'This thread has been deleted.'],
  [404, 1, 'This thread has been deleted or does not exist.'],
  [503, 1, t('base.threadPanel.openFailedRetry')],
])('on the answer %i with the thread’s status %i says %s', async (httpStatus, status, warning) => {
  const body = httpStatus === 200 ? { status } : {};
  startCellPage({ '/v1/groups/g1/threads/t9': () => Response.json(body, { status: httpStatus }) });
  const openThreadPanel = vi.fn();
  const content = decoded(new ThreadCreatedContent(), { channel_id: 'g1____t9', thread_name: 'Plan', from_name: 'Li' });
  render(<ThreadCreatedCell message={fakeMessage(content)} context={fakeContext({ openThreadPanel })} />);
  screen.getByRole('button', { name: 'Li' });
  press(/Plan/);
  // Waiting for the warning first gives the check below its meaning: an empty list of calls would
  // pass at once, before any answer had been handled.
  if (warning) await screen.findByText(warning);
  await vi.waitFor(() => expect(openThreadPanel.mock.calls).toEqual(warning ? [] : [['g1____t9', 'Plan']]));
});

it('shows the new name of a thread of which nothing was known when its notice was drawn', async () => {
  startCellPage();
  // With the reader loaded beforehand, a redraw further down cannot be owed to its loading.
  await textReader.whenLoaded();
  const content = decoded(new ThreadCreatedContent(), { channel_id: 'g1____t9', thread_name: 'Plan' });
  render(<ThreadCreatedCell message={fakeMessage(content)} context={fakeContext()} />);
  learnChannel({ channel: threadChannel('g1____t9'), title: 'Launch', orgData: {} });
  screen.getByText('Launch');
});

it('opens the thread that was asked for last, whichever answer comes first', async () => {
  const { fetch } = startCellPage();
  // Holds the resolver of each request, so that the test decides when and in which order they are
  // answered.
  const answers: ((answer: Response) => void)[] = [];
  fetch.mockImplementation(() => new Promise((answer) => answers.push(answer)));
  const openThreadPanel = vi.fn();
  for (const id of ['t1', 't2']) {
    const content = decoded(new ThreadCreatedContent(), { channel_id: `g1____${id}`, thread_name: id });
    render(<ThreadCreatedCell message={fakeMessage(content)} context={fakeContext({ openThreadPanel })} />);
    press(new RegExp(id));
  }
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  // The second thread is answered first and the outdated first one last. The two requests come
  // from separate cells, so which was asked for last has to be known across cells.
  for (const answer of answers.reverse()) await act(async () => answer(Response.json({ status: 1 })));
  await vi.waitFor(() => expect(openThreadPanel).toHaveBeenCalled());
  // Checked after both answers are in, so a late opening of the first thread would show as a
  // second call.
  expect(openThreadPanel.mock.calls).toEqual([['g1____t2', 't2']]);
});
