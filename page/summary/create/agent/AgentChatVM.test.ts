/*
 * Exercises AgentChatVM without a page, against a stubbed service and the real browser storage
 * helpers. Each test opens a chat, speaks through it and checks the messages, the requests sent or
 * what is kept for the next page. Opening a second chat in the same test stands for leaving the
 * page and coming back, so what is stored in between matters. The stubs are read at the time of
 * each request, which lets a test change the service's behaviour midway.
 */
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { safeLocalStorage, safeSessionStorage } from '@/framework/session/safeStorage';
import { resetApp } from '@/framework/testing/testApp';
import { keepAgentChat } from '../../service/agentChatKeys';
import { KeptRequest } from '../../service/KeptRequest';
import { envelope, streamed, stubSummary } from '../../service/testing/stubSummary';
import type { CreationSetting } from '../announceTask';
import { loadTexts } from '../testing/loadTexts';
import { AgentChatVM } from './AgentChatVM';

// Some expectations compare actual wording, such as "(no reply)", so the texts must be there
// first.
beforeEach(loadTexts);
afterEach(resetApp);

/**
 * The blank line at the end completes a server-sent event; without it the event would not be
 * delivered.
 */
const event = (name: string, data: object) => `event: ${name}\ndata: ${JSON.stringify(data)}\n\n`;
const reply = (text: string) => streamed(event('done', { reply: text, session_id: 's1' }));
const keys = () => safeLocalStorage.keys().filter((key) => key.startsWith('agent-chat-'));

/**
 * Mounting is done by hand, as no component does it here. The unmount is registered at once, so
 * that timers and streams end even if an expectation fails.
 */
function openChat(setting: CreationSetting = {}) {
  const vm = new AgentChatVM(() => setting);
  vm.didMount();
  onTestFinished(() => vm.didUnMount());
  const say = (text: string) => {
    vm.type(text);
    vm.send();
  };
  // send marks the chat as answering before it returns, so waiting right after say can't end too
  // early.
  return { vm, say, idle: () => vi.waitUntil(() => !vm.isAnswering) };
}

it('counts on within a phase, and a reply without words shows as such', async () => {
  // JSON.stringify omits an undefined count, so retrieve() sends an event without that field.
  const retrieve = (count?: number) => event('progress', { phase: 'retrieve', step: 'x', count });
  // The second retrieve replaces the first and inherits its 10. compose is a new phase, so it
  // inherits nothing, and the empty done event leads to the substitute text.
  stubSummary(() => streamed(retrieve(10), retrieve(), event('progress', { phase: 'compose' }), event('done', {})));
  const { vm, say, idle } = openChat();
  say('  Launch ');
  await idle();
  expect(vm.process?.steps.map(({ phase, count }) => [phase, count])).toEqual([
    ['retrieve', 10],
    ['compose', undefined],
  ]);
  expect(vm.messages.map(({ content }) => content)).toEqual(['Launch', '(no reply)']);
});

it('asks again in one piece after a passing failure only', async () => {
  const failure = (transient: boolean) => streamed(event('error', { code: 1, message: 'no', transient }));
  let isTransient = true;
  // The stream always fails here, and only the plain request brings a reply. isTransient is read
  // for each request, so changing it below affects the second message.
  const requests = stubSummary(({ path }) =>
    path === 'agent/chat' ? envelope({ reply: 'whole', session_id: 's2' }) : failure(isTransient),
  );
  const { vm, say, idle } = openChat();
  say('one');
  await idle();
  isTransient = false;
  say('two');
  await idle();
  // "two" stays without a reply, as a lasting failure ends the turn at once.
  expect(vm.messages.map(({ content }) => content)).toEqual(['one', 'whole', 'two']);
  const [streamedRequest, wholeRequest, ...others] = requests.map(({ body }) => body);
  // Equal bodies include the request id, by which the service can tell that it is the same
  // message.
  expect(wholeRequest).toEqual(streamedRequest);
  // Exactly one request is left over, so "two" was not repeated. It carries s2, the session that
  // the plain reply had named.
  expect(others).toMatchObject([{ message: 'two', session_id: 's2' }]);
});

it('a message without a reply is a draft of the next page, unless the service has it', async () => {
  const history = { messages: [] as object[] };
  let isAway = false;
  stubSummary(({ path }) => {
    if (isAway) return new Response('', { status: 503 });
    return path === 'agent/chat/stream' ? new Response('', { status: 401 }) : envelope(history);
  });
  const { vm, say, idle } = openChat();
  say(' Launch ');
  await idle();
  // Sending emptied the field but not the kept draft, and no reply came to clear it.
  vm.didUnMount();
  const next = openChat();
  await new Promise((resolve) => setTimeout(resolve));
  // The draft returns as it was typed, blanks included, although the message went out trimmed.
  expect(next.vm.text).toBe(' Launch ');
  history.messages = [{ role: 'user', content: 'Launch' }];
  // The service now has the message but can't be reached, so this page can't learn that its draft
  // was sent.
  isAway = true;
  const last = openChat();
  await new Promise((resolve) => setTimeout(resolve));
  expect(last.vm.messages).toEqual([]);
  isAway = false;
  // Works only because there is a session and no message has been loaded yet. The history now ends
  // with "Launch", which equals the trimmed draft and so clears it.
  last.vm.renew();
  await vi.waitUntil(() => last.vm.messages.length > 0);
  expect(last.vm.text).toBe('');
});

it('the reply to what an earlier page has sent shows when it comes, and costs no text', async () => {
  vi.useFakeTimers();
  const messages = [{ role: 'user', content: 'Launch' }];
  const requests = stubSummary(() => envelope({ messages }));
  // Has to come before openChat, as the constructor takes up the kept conversation.
  keepAgentChat({ spaceId: 'acme', chatId: undefined }, { sessionId: 's1' });
  const { vm } = openChat();
  await vi.advanceTimersByTimeAsync(1000);
  // The same words as the message already sent, typed anew. Only the first load may clear a
  // matching draft; the repeated ones must leave it alone.
  vm.type('Launch');
  messages.push({ role: 'assistant', content: 'draft' });
  // Together with the first second this makes 3000 ms, the interval after which the history is
  // asked for again.
  await vi.advanceTimersByTimeAsync(2000);
  expect([vm.messages.at(-1)?.content, vm.text]).toEqual(['draft', 'Launch']);
  await vi.advanceTimersByTimeAsync(60_000);
  // Once the last message is the assistant's, the polling stops, so another minute adds no
  // request.
  expect(requests).toHaveLength(2);
});

it('a chat reads what was chosen in it last, whatever another window had chosen for none', async () => {
  const requests = stubSummary(({ path }) =>
    path === 'agent/chat/stream' ? reply('draft') : envelope({ messages: [] }),
  );
  const chat = (id: string) => ({ chat_id: id, chat_type: 'group', name: id, member_count: null }) as const;
  const { vm, say, idle } = openChat();
  vm.sources.chooseChats([chat('launch'), chat('design')]);
  say('one');
  await idle();
  vm.sources.removeChat('design');
  vm.didUnMount();
  // Both windows have been closed, and the other was the last to choose.
  for (const key of safeSessionStorage.keys()) safeSessionStorage.removeItem(key);
  // Plays the other window: under the same name it keeps an empty text and no chats. With no text
  // beside it, that choice yields to the one kept with the conversation, which is "launch" alone.
  new KeptRequest('summary:agent').keep({ text: '', chats: [] } as { text: string });
  const next = openChat();
  next.say('two');
  await next.idle();
  expect(requests.at(-1)?.body).toMatchObject({ session_id: 's1', selected_channels: [{ chat_id: 'launch' }] });
});

it('a summary that is saved during a reply ends the chat for good', async () => {
  // Replaced right away, since a promise runs its executor synchronously.
  let answerLate = (_reply: Response) => {};
  const late = new Promise<Response>((resolve) => {
    answerLate = resolve;
  });
  // Used up in order: the first reply, the failed stream of "two", then its plain repetition,
  // which hangs until answerLate is called.
  const answers = [() => reply('draft'), () => new Response('', { status: 503 }), () => late];
  stubSummary(({ path }) => {
    // Answered apart from the queue, so that saving doesn't use up an entry.
    if (path === 'summaries/agent') return envelope({ task_id: 7 });
    return answers.shift()?.() ?? envelope({});
  });
  const onSubmit = vi.fn();
  const { vm, say, idle } = openChat({ onSubmit });
  say('one');
  await idle();
  expect(keys()).toHaveLength(1);
  say('two');
  // An empty queue means that the repeated request is out and waiting, the state in which the save
  // has to happen.
  await vi.waitUntil(() => answers.length === 0);
  vm.changeSaveTitle('Launch');
  await vm.save();
  answerLate(envelope({ reply: 'late', session_id: 's1' }));
  await late;
  // Lets whatever follows the late reply run first; otherwise the check could pass before a stray
  // message is added.
  await new Promise((resolve) => setTimeout(resolve));
  expect(onSubmit).toHaveBeenCalledExactlyOnceWith(7);
  // The late reply must neither bring back a message nor store the ended session again.
  expect([vm.messages, keys()]).toEqual([[], []]);
});

it('refining a summary begins a new chat, and a refused save keeps it', async () => {
  const requests = stubSummary(({ path }) => (path === 'summaries/agent' ? envelope(null, 40001) : reply('draft')));
  // An older conversation for the same place, which a refined summary must not pick up.
  keepAgentChat({ spaceId: 'acme', chatId: undefined }, { sessionId: 'old' });
  const { vm, say, idle } = openChat({ derivedFromTask: { task_id: 4, title: 'Beta' } });
  say('shorter');
  await idle();
  vm.changeSaveTitle('Beta');
  await vm.save();
  // No history request comes first: quoting the task skips the old session.
  expect(requests.map(({ path }) => path)).toEqual(['agent/chat/stream', 'summaries/agent']);
  expect(requests[0]?.body).toMatchObject({ profile: 'summary_refine', referenced_task_ids: [4] });
  // A refused save returns before the chat is reset, so the title, both messages and the stored
  // conversation remain for another try.
  expect([vm.saveTitle, vm.messages.length, keys().length]).toEqual(['Beta', 2, 1]);
});
