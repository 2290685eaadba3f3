/*
 * Pins down what the service is sent for a new summary, and how many chips fit on a line. The
 * functions are pure, so the tests need no stub or reset.
 */
import { expect, it } from 'vitest';
import { createAgentTaskBody, createTaskBody } from './createBody';
import { countFittingChips } from './fittingChips';

const chats = [{ chat_id: 'design', chat_type: 'group', name: 'Design' }] as const;
const documents = [{ docId: 'd1', title: 'Notes' }];
const members = [{ uid: 'bo', name: 'Bo' }];
const none = { chats: [], documents: [], members: [] };
const beside = { channelID: 'bo', channelType: 1 };

// Each row adds its own fields to the common body. The documents row passes people and an origin
// as well, and expects neither to be sent.
it.each([
  ['nothing chosen', none, undefined, {}],
  ['the origin’s chip removed', none, beside, { origin_channel_id: 'bo', origin_channel_type: 3 }],
  [
    'chats and people',
    { ...none, chats, members },
    undefined,
    { sources: [{ source_type: 1, source_id: 'design', source_name: 'Design' }], participants: [{ user_id: 'bo' }] },
  ],
  ['documents', { ...none, documents, members }, beside, { sources: [{ source_type: 4, source_id: 'd1' }] }],
])('a task with %s', (_case, sources, origin, fields) => {
  const body = { topic: 'Topic: This week', title: 'This week', summary_mode: 2, ...fields };
  expect(createTaskBody(' Topic: This week\n', sources, origin)).toEqual(body);
});

// An empty request id and an empty list of chats leave their keys out of the body.
it('an agent’s task comes from its first chat', () => {
  const chat = { sessionId: 's1', requestId: '', chats: [] };
  expect(createAgentTaskBody('A', chat)).toEqual({ session_id: 's1', title: 'A' });
  expect(createAgentTaskBody('A', { ...chat, requestId: 'r1', chats, quotedTaskId: 7 })).toEqual({
    session_id: 's1',
    title: 'A',
    request_id: 'r1',
    origin_channel_id: 'design',
    origin_channel_type: 1,
    sources: [{ source_type: 1, source_id: 'design', source_name: 'Design' }],
    referenced_task_ids: [7],
  });
});

it('chips give way to the badge that counts them', () => {
  // Three chips with gaps of 8 end at 100, 208 and 316. At 315 the badge is needed, which takes 56
  // with its gap: 208 + 56 = 264 still fits two chips, 263 only one.
  expect([316, 315, 264, 263, 80].map((width) => countFittingChips([100, 100, 100], width))).toEqual([3, 2, 2, 1, 0]);
});
