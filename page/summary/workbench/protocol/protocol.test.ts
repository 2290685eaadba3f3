/*
 * Checks how answers of the summary workspace are read, from the raw value to the model or the
 * error. Sample answers are altered in one respect and passed to a decoder, to an adapter that
 * works on decoded answers, or to a request whose sending is faked. The first group pins the exact
 * message of each refusal, the middle ones what the adapters make of valid answers, and the last
 * how failures are sorted into kinds. No test needs a network or depends on another.
 */
import { describe, expect, it, test } from 'vitest';
import { HttpError } from '@/framework/rest/http';
import * as answers from '../testing/answers';
import { adaptSummaryWorkspaceHistory, adaptSummaryWorkspaceTurn } from './adapt';
import { decodeSummaryWorkspaceCapabilities, decodeSummaryWorkspaceSaveResult } from './decode';
import { decodeSummaryWorkspaceStreamError, requestSummaryWorkspace } from './errors';

const { turn, history, context, preview, proposal, workflow } = answers;
/**
 * The smallest state that the decoder accepts, as its three artifacts are optional. The changes
 * are spread last and so win over the defaults.
 */
const state = (changes: object) => ({ scope_version: 1, summary_context: context, ...changes });

describe('an answer that breaks the contract is refused with the path of the first broken rule', () => {
  // Both records are valid as they stand, so each case that spreads one of them fails only through
  // the field it overrides.
  const capabilities = { enabled: true, contract_version: '2' };
  const saved = { task_id: 1, task_no: 'n1', status: 3, created_at: '2025-01-06T09:00:00Z' };

  // The first entry of a row is both the title of the test and the message expected. The rows
  // without a path come from rules that compare two fields or two parts of an answer. Most rows
  // for a turn or a history go through the adapter, which reports the decoder's refusals as well
  // as its own.
  it.each<[string, (value: unknown) => unknown, unknown]>([
    ['capabilities must be an object', decodeSummaryWorkspaceCapabilities, []],
    [
      'capabilities.max_time_range_days must be a positive integer',
      decodeSummaryWorkspaceCapabilities,
      { ...capabilities, max_time_range_days: null },
    ],
    [
      'capabilities.direct_team_workflow must be a boolean',
      decodeSummaryWorkspaceCapabilities,
      { ...capabilities, direct_team_workflow: null },
    ],
    [
      'capabilities.contract_version must be a string',
      decodeSummaryWorkspaceCapabilities,
      { ...capabilities, contract_version: 2 },
    ],
    ['save_result.finish_status is invalid', decodeSummaryWorkspaceSaveResult, { ...saved, finish_status: 'DONE' }],
    ['save_result.task_id must be a positive integer', decodeSummaryWorkspaceSaveResult, { ...saved, task_id: 0 }],
    ['turn.contract_version must be 2', adaptSummaryWorkspaceTurn, turn({ contract_version: '3' })],
    ['turn.result_type is unknown', adaptSummaryWorkspaceTurn, { ...turn(), result_type: 'poem' }],
    ['turn.available_actions must be an array', adaptSummaryWorkspaceTurn, { ...turn(), available_actions: undefined }],
    ['Turn and state scope versions do not match', adaptSummaryWorkspaceTurn, turn({ scope_version: 2 })],
    [
      'turn.state.current_preview.snapshot_version must be 1',
      adaptSummaryWorkspaceTurn,
      { ...turn(), state: state({ current_preview: { ...preview, snapshot_version: '1' } }) },
    ],
    [
      'turn.state.current_preview.result_type is invalid',
      adaptSummaryWorkspaceTurn,
      { ...turn(), state: state({ current_preview: { ...preview, result_type: 'explanation' } }) },
    ],
    [
      'A completed Workflow must be saved',
      adaptSummaryWorkspaceTurn,
      { ...turn(), state: state({ workflow: { ...workflow, result_type: 'workflow_completed' } }) },
    ],
    [
      'turn.state.summary_context.selected_channels[0].chat_type is invalid',
      adaptSummaryWorkspaceTurn,
      {
        ...turn(),
        state: state({
          summary_context: { ...context, selected_channels: [{ chat_id: 'a', name: 'A', chat_type: 'mail' }] },
        }),
      },
    ],
    [
      'turn.state.summary_context.time_range.source must be picker, default, or conversation',
      adaptSummaryWorkspaceTurn,
      {
        ...turn(),
        state: state({
          summary_context: { ...context, time_range: { start: 'a', end: 'b', label: 'c', source: 'manual' } },
        }),
      },
    ],
    ['Preview state does not match the turn', adaptSummaryWorkspaceTurn, turn({ message_id: 3 })],
    ['Preview state does not match the turn', adaptSummaryWorkspaceTurn, turn({ artifact_version: 2 })],
    [
      'Proposal state does not match the turn',
      adaptSummaryWorkspaceTurn,
      turn({ result_type: 'workflow_confirmation' }),
    ],
    ['history.messages must be an array', adaptSummaryWorkspaceHistory, { ...history(), messages: null }],
    ['History state references a missing message', adaptSummaryWorkspaceHistory, history({ messages: [] })],
    [
      'History artifact metadata does not match its message',
      adaptSummaryWorkspaceHistory,
      history({ messages: [{ role: 'user', id: 2, content: '', scope_version: 1 }] }),
    ],
    [
      'History artifact metadata does not match its message',
      adaptSummaryWorkspaceHistory,
      history({ messages: [{ role: 'assistant', id: 2, content: '', scope_version: 1, result_type: 'explanation' }] }),
    ],
  ])('%s', (message, read, value) => {
    // The call is wrapped in a function so that toThrow can catch the error. The message must
    // match in full, not in part, and retryable must be false because the same answer would break
    // the same rule again.
    expect(() => read(value)).toThrow(expect.objectContaining({ message, kind: 'protocol', retryable: false }));
  });
});

// The field 'news' is unknown to the contract. toEqual would fail if it were passed on, so this
// also pins that extra fields are dropped.
test('capabilities have defaults only for what is absent', () => {
  expect(decodeSummaryWorkspaceCapabilities({ enabled: true, contract_version: '2', news: 1 })).toEqual({
    enabled: true,
    contract_version: '2',
    max_time_range_days: 31,
    direct_team_workflow: false,
  });
});

describe('a turn', () => {
  it('offers what both it and its artifact allow, without what nobody knows', () => {
    // Holds a repetition, an unknown word and a number. None of them may refuse the turn: they
    // have to disappear quietly.
    const offered: unknown[] = ['continue_chat', 'dance', 'continue_chat', 7, 'save_preview'];
    const { state, message } = adaptSummaryWorkspaceTurn({
      ...turn({ state: { ...turn().state, current_preview: { ...preview, available_actions: ['continue_chat'] } } }),
      available_actions: offered,
    });
    // The turn offers 'save_preview' too, but its preview allows 'continue_chat' alone, so only
    // the action found in both lists is left.
    expect(state.currentPreview?.availableActions).toEqual(['continue_chat']);
    // toBe asks for the very same object, not an equal one: message and state share the artifact.
    expect(message.artifact).toBe(state.currentPreview);
  });

  it('names people without a name by their id', () => {
    // The state is written out anew instead of spreading the sample's, so that it holds a proposal
    // and no preview, in line with the result type.
    const answer = turn({
      result_type: 'workflow_confirmation',
      state: { scope_version: 1, summary_context: context, pending_proposal: proposal },
    });
    expect(adaptSummaryWorkspaceTurn(answer).state.pendingProposal?.participantNames).toEqual(['Bo', 'chen']);
  });

  const range = { start: 'a', end: 'b', label: 'A week', source: 'picker' } as const;
  const documents = [{ document_id: 'd1' }];
  // Only the context differs from row to row. A 2 therefore comes from what the adapter makes of
  // the scope and not from another number in the answer. The sample context already has chats,
  // which is why the rows about documents alone must empty selected_channels.
  it.each([
    ['has one summary to refer to', { referenced_task_ids: [42] }, 1],
    ['has documents only', { selected_channels: [], documents }, 1],
    ['has two summaries to refer to', { referenced_task_ids: [42, 43] }, 2],
    ['has chats beside documents', { documents }, 2],
    ['has a period beside documents', { selected_channels: [], documents, time_range: range }, 2],
  ])('whose scope %s is at version %3$i', (_what, changes, version) => {
    const answer = turn({ state: { ...turn().state, summary_context: { ...context, ...changes } } });
    expect(adaptSummaryWorkspaceTurn(answer).state.scopeVersion).toBe(version);
  });
});

// Message 2 brings its own preview, while message 4 has only an artifact version and must find its
// preview in the state. Neither message names a result type, so the expected types can only come
// from the artifacts. The ids are numbers in the answer and text in the model.
test('an older revision stays with its message', () => {
  const revision = { ...preview, result_type: 'agent_revision', message_id: 4, artifact_version: 2 } as const;
  const { model } = adaptSummaryWorkspaceHistory(
    history({
      state: { scope_version: 1, summary_context: context, current_preview: revision },
      messages: [
        { role: 'assistant', id: 2, content: '', scope_version: 1, preview },
        { role: 'assistant', id: 4, content: '', scope_version: 1, artifact_version: 2 },
      ],
    }),
  );
  expect(model.messages.map(({ resultType, artifact }) => [resultType, artifact?.messageId])).toEqual([
    ['agent_preview', '2'],
    ['agent_revision', '4'],
  ]);
});

describe('a request fails', () => {
  // Returns a function, so the promise is rejected only once the request is sent. Made while the
  // table is built, it would be a rejection that nobody handles yet.
  const http = (status: number, data?: unknown) => () =>
    Promise.reject(new HttpError('Refused', { response: { status, data, headers: new Headers() } }));
  // Stands for an answer with HTTP success, where a refusal shows only in the code of the
  // envelope.
  const body = (data: unknown) => () => Promise.resolve(data);

  // The status counts before the code: with 503 the code 40001 is no refusal but a transport
  // failure worth another try, as only a status below 500 counts as answered. A bare 404 is
  // answered but has no code, so it is a transport failure too, though not retryable. The busy
  // code 40902 is recognised as number and as text, and makes even a 409 retryable.
  it.each([
    ['without an envelope', body('<html>'), { kind: 'protocol' }],
    ['without data', body({ code: 0, data: null }), { kind: 'protocol' }],
    ['with a refusal in the envelope', body({ code: 40001, message: 'No' }), { kind: 'business', message: 'No' }],
    [
      'with the busy code as a text',
      http(409, { code: '40902' }),
      { kind: 'transport', httpStatus: 409, retryable: true },
    ],
    ['with the busy code in the envelope', body({ code: 40902 }), { kind: 'transport', retryable: true }],
    ['with a refusal', http(403, { error: { code: 'x', message: 'No' } }), { kind: 'business', message: 'No' }],
    ['with 503 whatever its code', http(503, { code: 40001 }), { kind: 'transport', retryable: true }],
    ['with a bare 404', http(404), { kind: 'transport', httpStatus: 404, retryable: false }],
    [
      'without an answer',
      () => Promise.reject(new HttpError('Network Error', { code: 'ERR_NETWORK' })),
      { retryable: true },
    ],
    ['when it is cancelled', () => Promise.reject(new HttpError('x', { code: 'ERR_CANCELED' })), { kind: 'abort' }],
    [
      'because the summary exists',
      http(409, { code: 40903, data: { recovery_action: 'open_existing_summary', existing_task_id: 77 } }),
      { kind: 'business', recoveryAction: 'open_existing_summary', taskId: 77, retryable: false },
    ],
  ])('%s', async (_how, send, expected) => {
    // Called without allowsNull, so null data is a mistake here. toMatchObject compares only the
    // fields that a row names.
    await expect(requestSummaryWorkspace(send)).rejects.toMatchObject(expected);
  });

  // The second record lacks a message and so is invalid, whatever its code. In the last one the
  // transient flag alone makes the failure retryable, since 50000 is not the busy code.
  it.each([
    [undefined, { kind: 'protocol' }],
    [{ code: 1 }, { kind: 'protocol' }],
    [
      { code: 1, message: 'Not yours' },
      { kind: 'business', message: 'Not yours' },
    ],
    [
      { code: 50000, message: 'cut', transient: true },
      { kind: 'transport', retryable: true },
    ],
  ])('in a stream with %o', (error, expected) => {
    // The decoder returns the error instead of throwing it, even for undefined, so the result is
    // compared directly.
    expect(decodeSummaryWorkspaceStreamError(error)).toMatchObject(expected);
  });
});
