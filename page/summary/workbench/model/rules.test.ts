/*
 * Checks the model's rules on whole conversations, built by passing service turns through the
 * adapter and applySummaryResponse. The first table reads each conversation in three ways: the
 * actions offered, what a scope change would void, and the composer's hint. The scope tests at the
 * end need no conversation and call the scope functions on small literals. The models at the top
 * are shared between cases, which works because the functions under test copy a model instead of
 * changing it.
 */
import { describe, expect, it, test } from 'vitest';
import { adaptSummaryWorkspaceTurn } from '../protocol/adapt';
import type { ScopeChannel, SummaryWorkbenchModel, SummaryWorkbenchScope } from '../protocol/records';
import * as answers from '../testing/answers';
import { activeArtifact, summaryScopeChangeImpact, visibleSummaryWorkbenchActions } from './artifacts';
import {
  applySummaryResponse,
  createSummaryWorkbenchModel,
  markCurrentSummaryPreviewSaved,
  updateSummaryScope,
} from './model';
import { derivePlaceholderKey } from './placeholder';
import {
  canGenerateFromScope,
  canSelectParticipants,
  EMPTY_SCOPE,
  participantSourceKey,
  replaceSelectedChannels,
  replaceSelectedDocuments,
  sameSummaryWorkbenchScope,
} from './scope';

const { turn, context, preview, proposal, workflow } = answers;

/**
 * Folds the turns from left to right over an empty model. Each answer replaces the artifacts and
 * the scope version but appends its message, so two turns leave two messages and the second one's
 * artifacts.
 */
function modelAfter(...turns: Parameters<typeof turn>[0][]): SummaryWorkbenchModel {
  return turns.reduce<SummaryWorkbenchModel>(
    (model, changes) => applySummaryResponse(model, adaptSummaryWorkspaceTurn(turn(changes))),
    createSummaryWorkbenchModel(EMPTY_SCOPE),
  );
}

const withPreview = modelAfter({});
/**
 * 'view_summary' is offered here too, though CARD_ACTIONS doesn't list it for a
 * workflow_confirmation. The table expects it to be filtered out.
 */
const withProposal = modelAfter({
  result_type: 'workflow_confirmation',
  available_actions: ['confirm_workflow', 'continue_chat', 'view_summary'],
  state: {
    scope_version: 1,
    summary_context: context,
    pending_proposal: { ...proposal, available_actions: ['confirm_workflow', 'continue_chat', 'view_summary'] },
  },
});
const withTask = modelAfter({
  result_type: 'workflow_started',
  available_actions: ['view_progress'],
  state: { scope_version: 1, summary_context: context, workflow },
});
/**
 * The version goes up from 1 to 2 whatever the new scope holds. Staleness compares versions, not
 * contents, so this is enough to outdate a preview or a proposal.
 */
const changed = (model: SummaryWorkbenchModel) => updateSummaryScope(model, EMPTY_SCOPE);

// The columns after the model are the actions, the impact and the ending of the placeholder key.
// Mere words leave the preview in force because 'explanation' is no key of CARD_ACTIONS, so the
// search goes past it. The started task keeps its action after a scope change, as an artifact with
// a taskId is never stale.
test.each([
  ['a preview', withPreview, ['save_preview', 'continue_chat'], 'preview', 'preview'],
  [
    'a preview after mere words',
    modelAfter({}, { result_type: 'explanation', message_id: 3 }),
    ['save_preview', 'continue_chat'],
    'preview',
    'preview',
  ],
  ['a preview of another scope', changed(withPreview), ['continue_chat'], undefined, 'scopeChanged'],
  ['a saved preview', markCurrentSummaryPreviewSaved(withPreview), ['continue_chat'], undefined, 'workflowCompleted'],
  ['a proposal', withProposal, ['confirm_workflow', 'continue_chat'], 'team_proposal', 'teamConfirmation'],
  ['a proposal of another scope', changed(withProposal), ['continue_chat'], undefined, 'scopeChanged'],
  ['a started task', changed(withTask), ['view_progress'], undefined, 'workflowRunning'],
])('%s offers what can be done with it now', (_what, model, actions, impact, placeholder) => {
  const artifact = activeArtifact(model);
  // The order counts in this comparison, and it must be the one in which the service listed the
  // actions.
  expect(artifact && visibleSummaryWorkbenchActions(artifact, model)).toEqual(actions);
  expect(summaryScopeChangeImpact(model)).toBe(impact);
  expect(derivePlaceholderKey(model, false)).toBe(`summary.workbench.placeholder.${placeholder}`);
});

test('an empty composer is ready to send only until the conversation has begun', () => {
  const template = { templateId: 't1', label: 'Weekly', requirement: 'By week' };
  const selectedChannels: ScopeChannel[] = [{ chatId: 'design', chatType: 'group', name: 'Design' }];
  const model = createSummaryWorkbenchModel({ ...EMPTY_SCOPE, selectedChannels, template });
  expect(derivePlaceholderKey(model, false)).toBe('summary.workbench.placeholder.structuredReady');
  // A clarification is an assistant message and no error, so hasAcceptedTurn becomes true, but it
  // brings no artifact. The key therefore still comes from the scope.
  const answer = adaptSummaryWorkspaceTurn(turn({ result_type: 'clarification' })).message;
  const begun = { ...model, messages: [answer] };
  expect(derivePlaceholderKey(begun, false)).toBe('summary.workbench.placeholder.chatSelected');
});

test('an answer leaves a template the user’s own', () => {
  const template = { templateId: 't1', label: 'Mine', requirement: 'By day', isCustom: true };
  // This form has no isCustom. applySummaryResponse has to carry it over from the scope before, or
  // the comparison below fails.
  const summary_context = { ...context, template: { template_id: 't1', label: 'Mine', requirement: 'By day' } };
  const answer = turn({ result_type: 'explanation', state: { scope_version: 1, summary_context } });
  const model = createSummaryWorkbenchModel({ ...EMPTY_SCOPE, template });
  expect(applySummaryResponse(model, adaptSummaryWorkspaceTurn(answer)).scope.template).toEqual(template);
});

test('a preview that another window has made counts, but cannot be saved from here', () => {
  // The current preview names message 9, but the conversation holds only the first turn's message
  // and the explanation 10. The latest artifact message is the first one, whose id differs, so
  // isBinding refuses the preview while activeArtifact still returns it.
  const state = { scope_version: 1, summary_context: context, current_preview: { ...preview, message_id: 9 } };
  const model = modelAfter({}, { result_type: 'explanation', message_id: 10, state });
  expect(activeArtifact(model)?.messageId).toBe('9');
  expect(summaryScopeChangeImpact(model)).toBeUndefined();
});

describe('a scope', () => {
  const chat = (chatId: string, chatType: ScopeChannel['chatType'] = 'group') => ({ chatId, chatType, name: chatId });
  const chats = (...selectedChannels: ScopeChannel[]): SummaryWorkbenchScope => ({ ...EMPTY_SCOPE, selectedChannels });
  // Exactly MAX_SCOPE_CHATS, so that one more chat makes 31 and crosses the limit.
  const many = Array.from({ length: 30 }, (_, index) => chat(`g${index}`));
  const bo = { userId: 'bo' };
  const document = { documentId: 'd1', title: 'Plan' };
  const template = { templateId: 't1', label: 'Weekly', requirement: 'By week' };

  it('is the same whatever the order of its chats, but not with another name', () => {
    const scope = chats(chat('a'), chat('b'));
    expect(sameSummaryWorkbenchScope(scope, chats(chat('b'), chat('a')))).toBe(true);
    expect(sameSummaryWorkbenchScope(scope, chats(chat('a'), { ...chat('b'), name: 'New' }))).toBe(false);
  });

  // No chats join to an empty string, for which the key falls back to 'space'.
  it.each([
    ['the space', EMPTY_SCOPE, 'space'],
    ['its groups in any order', chats(chat('b'), chat('a')), 'group:a|group:b'],
    ['30 groups', chats(...many), participantSourceKey(chats(...many))],
    ['nowhere with 31 groups', chats(...many, chat('one')), undefined],
    ['nowhere with a direct chat', chats(chat('a'), chat('bo', 'direct')), undefined],
    ['nowhere with documents', { ...EMPTY_SCOPE, documents: [document] }, undefined],
  ])('takes its participants from %s', (_where, scope, key) => {
    expect(participantSourceKey(scope)).toBe(key);
    expect(canSelectParticipants(scope)).toBe(key !== undefined);
  });

  it('covers chats or documents, and loses what does not go with them', () => {
    const timeRange = { start: 'a', end: 'b', label: 'A week', source: 'picker' } as const;
    const full = { ...chats(chat('a')), participants: [bo], timeRange };
    const withDocuments = replaceSelectedDocuments(full, [document]);
    expect(withDocuments).toEqual({ ...EMPTY_SCOPE, documents: [document] });
    // The very same object is expected: nothing replaced by nothing returns early, before the
    // documents would be emptied.
    expect(replaceSelectedChannels(withDocuments, [])).toBe(withDocuments);
    expect(replaceSelectedChannels(withDocuments, [chat('b')])).toEqual(chats(chat('b')));
    // Bo stays while all chats are groups. A direct chat makes canSelectParticipants false, which
    // empties the list.
    expect(replaceSelectedChannels(full, [chat('b')]).participants).toEqual([bo]);
    expect(replaceSelectedChannels(full, [chat('bo', 'direct')]).participants).toEqual([]);
  });

  // A template is enough by itself. Without one there must be a source and no people: one chat
  // passes, the same chat with Bo doesn't.
  it.each([
    ['nothing', EMPTY_SCOPE, false],
    ['a chat', chats(chat('a')), true],
    ['a template', { ...EMPTY_SCOPE, template }, true],
    ['people', { ...chats(chat('a')), participants: [bo] }, false],
    ['people and a template', { ...EMPTY_SCOPE, participants: [bo], template }, true],
  ])('with %s may go out without a word: %3$s', (_what, scope, expected) => {
    expect(canGenerateFromScope(scope)).toBe(expected);
  });
});
