// Reads what the service sends, strictly: the first broken rule refuses the whole answer. Fields that the contract
// doesn't name are ignored, and the records are checked field by field in the order in which they stand here.

import { isJsonObject, type JsonObject } from '@/imClient/frames';
import type { FinishStatus, SummaryCoverageGap } from '../../service/records';
import type { SummaryTimeRange } from '../../service/timeRanges';
import { protocolError } from './errors';
import {
  CONTRACT_VERSION,
  DEFAULT_MAX_TIME_RANGE_DAYS,
  PREVIEW_TYPES,
  SNAPSHOT_VERSION,
  SUMMARY_WORKSPACE_ACTIONS,
  SUMMARY_WORKSPACE_RESULT_TYPES,
  type SummaryWorkspaceAction,
  type SummaryWorkspaceCapabilities,
  type SummaryWorkspaceContext,
  type SummaryWorkspaceHistory,
  type SummaryWorkspaceHistoryMessage,
  type SummaryWorkspaceParticipant,
  type SummaryWorkspacePreview,
  type SummaryWorkspaceProposal,
  type SummaryWorkspaceResultType,
  type SummaryWorkspaceSaveResult,
  type SummaryWorkspaceState,
  type SummaryWorkspaceTurn,
  type SummaryWorkspaceWorkflow,
  WORKFLOW_TYPES,
} from './wireRecords';

/** Answers the value as what it should be, or throws an error that names its path. */
type Rule<Value> = (value: unknown, path: string) => Value;

/**
 * Text of nothing but spaces counts as missing, yet text that passes is returned untrimmed, so ' a
 * ' keeps its spaces.
 */
const isText = (value: unknown): value is string => typeof value === 'string' && value.trim() !== '';

/**
 * Builds a rule from a type guard. The value comes back as it is, never converted, and a refusal
 * joins path and words into one sentence, such as 'save_result.task_id must be a positive
 * integer'. The error is of the kind 'protocol', which is not retryable.
 */
function rule<Value>(accepts: (value: unknown) => value is Value, words: string): Rule<Value> {
  return (value, path) => {
    if (!accepts(value)) throw protocolError(`${path} ${words}`);
    return value;
  };
}

const requireRecord = rule(isJsonObject, 'must be an object');
const requireArray = rule((value): value is unknown[] => Array.isArray(value), 'must be an array');
const requireText = rule(isText, 'must be a string');
/**
 * Unlike requireText this lets the empty string through, for fields such as a reply or a message's
 * content that may have nothing to say.
 */
const requireString = rule((value) => typeof value === 'string', 'must be a string');
const requireBoolean = rule((value) => typeof value === 'boolean', 'must be a boolean');
/**
 * Number.isInteger is false for text, NaN and infinity without converting anything, so '5' is
 * refused as well as 0, -1 and 1.5. Number() is there for the type checker, which still sees an
 * unknown value at that point.
 */
const requirePositiveInteger = rule(
  (value): value is number => Number.isInteger(value) && Number(value) > 0,
  'must be a positive integer',
);
/**
 * The same check with zero let in, for numbers where none or 0 is a proper answer.
 */
const requireCount = rule(
  (value): value is number => Number.isInteger(value) && Number(value) >= 0,
  'must be a non-negative integer',
);
/**
 * Compared by identity: the text '1' is refused where the number 1 is expected.
 */
const requireSnapshotVersion = rule((value) => value === SNAPSHOT_VERSION, `must be ${SNAPSHOT_VERSION}`);

/**
 * Checks in two steps, so the message tells a wrong type from a wrong word. For the contract
 * version the number 2 fails with 'must be a string', while the text '3' gets past that and fails
 * with 'must be 2'.
 */
function requireOneOf<Value extends string>(allowed: readonly Value[], words = 'is invalid'): Rule<Value> {
  const requireAllowed = rule((text): text is Value => allowed.some((each) => each === text), words);
  return (value, path) => requireAllowed(requireText(value, path), path);
}

const requireContractVersion = requireOneOf([CONTRACT_VERSION], `must be ${CONTRACT_VERSION}`);
const requireResultType = requireOneOf(SUMMARY_WORKSPACE_RESULT_TYPES, 'is unknown');
/**
 * Built on rule directly, so a value that isn't text is also reported as 'is invalid' and not as
 * 'must be a string'.
 */
const requireFinishStatus = rule(
  (value): value is FinishStatus => value === 'COMPLETE' || value === 'PARTIAL' || value === 'FAILED',
  'is invalid',
);
const requireTimeRangeSource = requireOneOf<SummaryTimeRange['source']>(
  ['picker', 'default', 'conversation'],
  'must be picker, default, or conversation',
);

/** A result type that exists but cannot stand here is another mistake than one that nobody knows. */
function requireResultTypeOf<Type extends SummaryWorkspaceResultType>(allowed: readonly Type[]): Rule<Type> {
  // The wide check runs first and the narrow one second. For a preview, 'poem' stops at the first
  // with 'is unknown', while 'explanation' passes it and stops at the second with 'is invalid'.
  const requireAllowed = requireOneOf(allowed);
  return (value, path) => requireAllowed(requireResultType(value, path), path);
}

/**
 * Null and an absent field both become undefined, so callers have one form of "nothing" to test
 * for. A value that is there must still pass the check: a wrong one throws and is not dropped.
 */
function optional<Value>(check: Rule<Value>): Rule<Value | undefined> {
  return (value, path) => (value === undefined || value === null ? undefined : check(value, path));
}

/** Only for an absent field: null is a value, and a wrong one. */
function orDefault<Value>(check: Rule<Value>, fallback: Value): Rule<Value> {
  return (value, path) => (value === undefined ? fallback : check(value, path));
}

/**
 * Each entry is checked under its own index, as in 'selected_channels[0]', and the first bad one
 * refuses the whole list. An empty list passes.
 */
function listOf<Value>(check: Rule<Value>): Rule<Value[]> {
  return (value, path) => requireArray(value, path).map((entry, index) => check(entry, `${path}[${index}]`));
}

/**
 * Reads one field of the record at hand. The check decides the type of the result, which is how
 * the records below get their types without casts.
 */
type FieldReader = <Value>(name: string, check: Rule<Value>) => Value;

/**
 * Makes a rule for an object out of a function that picks its fields. Each name is added to the
 * path, so nested records report something like 'turn.state.scope_version'. Only what the function
 * returns gets into the result, which is how unnamed fields drop out. The order of the field calls
 * matters: it decides which of several mistakes is reported.
 */
function record<Value>(read: (field: FieldReader) => Value): Rule<Value> {
  return (value, path) => {
    const fields: JsonObject = requireRecord(value, path);
    return read((name, check) => check(fields[name], `${path}.${name}`));
  };
}

/**
 * Takes any value, so an entry that isn't text is simply not an action and causes no error.
 */
const isAction = (value: unknown): value is SummaryWorkspaceAction =>
  SUMMARY_WORKSPACE_ACTIONS.some((known) => known === value);

/** Actions that this page doesn't know yet are left out, and so are repetitions. */
const decodeActions: Rule<SummaryWorkspaceAction[]> = (value, path) => {
  // A Set keeps the order of first appearance, so the actions stay in the order in which the
  // service offered them. The list itself is still required: an absent one is refused, while an
  // unknown entry in it is not.
  const offered = new Set(requireArray(value, path));
  return [...offered].filter(isAction);
};

/**
 * The name may be missing, but the id may not, since it is what remains to call the person by.
 */
const decodeParticipant = record<SummaryWorkspaceParticipant>((field) => ({
  user_id: field('user_id', requireText),
  user_name: field('user_name', optional(requireText)),
}));

/**
 * Channels, participants and task ids must be sent, if only as empty lists. The other parts may be
 * absent or null and are evened out here: documents to an empty list, template and time range to
 * null. A range without a source counts as 'picker'. Its start and end are only checked to be
 * text, not to be dates or in order.
 */
const decodeContext = record<SummaryWorkspaceContext>((field) => ({
  selected_channels: field(
    'selected_channels',
    listOf(
      record((channel) => ({
        chat_type: channel('chat_type', requireOneOf(['group', 'direct', 'thread'])),
        chat_id: channel('chat_id', requireText),
        name: channel('name', requireText),
        is_archived: channel('is_archived', optional(requireBoolean)),
      })),
    ),
  ),
  participants: field('participants', listOf(decodeParticipant)),
  documents:
    field(
      'documents',
      optional(
        listOf(
          record((document) => ({
            document_id: document('document_id', requireText),
            title: document('title', optional(requireText)),
          })),
        ),
      ),
    ) ?? [],
  template:
    field(
      'template',
      optional(
        record((template) => ({
          template_id: template('template_id', requireText),
          label: template('label', requireText),
          requirement: template('requirement', requireText),
          version: template('version', optional(requirePositiveInteger)),
        })),
      ),
    ) ?? null,
  time_range:
    field(
      'time_range',
      optional(
        record((range) => ({
          start: range('start', requireText),
          end: range('end', requireText),
          label: range('label', requireText),
          source: range('source', optional(requireTimeRangeSource)) ?? 'picker',
        })),
      ),
    ) ?? null,
  referenced_task_ids: field('referenced_task_ids', listOf(requirePositiveInteger)),
}));

/**
 * The content must have some text, but an assumption may be an empty string. Whether the preview
 * belongs to the turn that carries it is not decided here.
 */
const decodePreview = record<SummaryWorkspacePreview>((field) => ({
  result_type: field('result_type', requireResultTypeOf(PREVIEW_TYPES)),
  message_id: field('message_id', requirePositiveInteger),
  scope_version: field('scope_version', requirePositiveInteger),
  artifact_version: field('artifact_version', requirePositiveInteger),
  snapshot_version: field('snapshot_version', requireSnapshotVersion),
  content: field('content', requireText),
  assumptions: field('assumptions', listOf(requireString)),
  available_actions: field('available_actions', decodeActions),
}));

/**
 * Unlike a preview, a proposal has no result type of its own. Both labels may be missing, while
 * the token and the requirement must not be blank.
 */
const decodeProposal = record<SummaryWorkspaceProposal>((field) => ({
  message_id: field('message_id', requirePositiveInteger),
  scope_version: field('scope_version', requirePositiveInteger),
  proposal_version: field('proposal_version', requirePositiveInteger),
  proposal_token: field('proposal_token', requireText),
  participants: field('participants', listOf(decodeParticipant)),
  requirement: field('requirement', requireText),
  template_label: field('template_label', optional(requireText)),
  time_range_label: field('time_range_label', optional(requireText)),
  available_actions: field('available_actions', decodeActions),
}));

/**
 * Three fields are read ahead of the others because the rule below compares two of them. A mistake
 * in them is therefore reported before one in message_id or task_id.
 */
const decodeWorkflow = record<SummaryWorkspaceWorkflow>((field) => {
  const result_type = field('result_type', requireResultTypeOf(WORKFLOW_TYPES));
  const scope = field('scope', requireOneOf<SummaryWorkspaceWorkflow['scope']>(['personal', 'team']));
  const saved = field('saved', requireBoolean);
  // This holds in one direction only: any other workflow type may come saved or unsaved. The
  // message has no path, as the mistake lies between two fields.
  if (result_type === 'workflow_completed' && !saved) throw protocolError('A completed Workflow must be saved');
  return {
    result_type,
    scope,
    saved,
    message_id: field('message_id', requirePositiveInteger),
    scope_version: field('scope_version', requirePositiveInteger),
    task_id: field('task_id', requirePositiveInteger),
    task_title: field('task_title', requireText),
    status: field('status', requireCount),
    participant_count: field('participant_count', optional(requireCount)),
    available_actions: field('available_actions', decodeActions),
  };
});

/**
 * Preview, proposal and workflow may each be absent or null, and nothing here keeps them from
 * standing side by side or compares their scope versions with that of the state.
 */
const decodeState = record<SummaryWorkspaceState>((field) => ({
  scope_version: field('scope_version', requirePositiveInteger),
  summary_context: field('summary_context', decodeContext),
  current_preview: field('current_preview', optional(decodePreview)),
  pending_proposal: field('pending_proposal', optional(decodeProposal)),
  workflow: field('workflow', optional(decodeWorkflow)),
}));

/**
 * Actions are optional here, though a turn must have them. An absent list stays undefined and so
 * can be told from an empty one. The preview is the message's own and may differ from the current
 * one in the state.
 */
const decodeHistoryMessage = record<SummaryWorkspaceHistoryMessage>((field) => ({
  role: field('role', requireOneOf(['user', 'assistant'])),
  id: field('id', requirePositiveInteger),
  content: field('content', requireString),
  result_type: field('result_type', optional(requireResultType)),
  scope_version: field('scope_version', requirePositiveInteger),
  artifact_version: field('artifact_version', optional(requirePositiveInteger)),
  available_actions: field('available_actions', optional(decodeActions)),
  preview: field('preview', optional(decodePreview)),
}));

const decodeCoverageGap = record<SummaryCoverageGap>((field) => ({
  detail: field('detail', optional(requireText)),
  kind: field('kind', requireText),
  error_code: field('error_code', optional(requireText)),
}));

/**
 * The contract version is checked even if enabled is false. The two defaulted fields may be left
 * out, but a null in either refuses the answer.
 */
const readCapabilities = record<SummaryWorkspaceCapabilities>((field) => ({
  enabled: field('enabled', requireBoolean),
  contract_version: field('contract_version', requireContractVersion),
  max_time_range_days: field('max_time_range_days', orDefault(requirePositiveInteger, DEFAULT_MAX_TIME_RANGE_DAYS)),
  direct_team_workflow: field('direct_team_workflow', orDefault(requireBoolean, false)),
}));

/**
 * The state is decoded first, so a mistake inside it is reported before a wrong contract version
 * or a missing session id.
 */
const readTurn = record<SummaryWorkspaceTurn>((field) => {
  const state = field('state', decodeState);
  const result_type = field('result_type', requireResultType);
  const scope_version = field('scope_version', requirePositiveInteger);
  // By now both numbers are known to be positive integers, so a mismatch is a real one: a turn at
  // version 2 with a state at version 1 is refused.
  if (scope_version !== state.scope_version) throw protocolError('Turn and state scope versions do not match');
  return {
    state,
    result_type,
    scope_version,
    contract_version: field('contract_version', requireContractVersion),
    session_id: field('session_id', requireText),
    message_id: field('message_id', requirePositiveInteger),
    reply: field('reply', requireString),
    artifact_version: field('artifact_version', optional(requirePositiveInteger)),
    run_id: field('run_id', optional(requireText)),
    available_actions: field('available_actions', decodeActions),
  };
});

const readHistory = record<SummaryWorkspaceHistory>((field) => {
  const state = field('state', decodeState);
  // The result is dropped on purpose: this only makes sure that there is a list before the
  // contract version and the session id are looked at. The entries are decoded by the second read
  // below, so a bad entry is reported after those two.
  field('messages', requireArray);
  return {
    state,
    contract_version: field('contract_version', requireContractVersion),
    session_id: field('session_id', requireText),
    messages: field('messages', listOf(decodeHistoryMessage)),
  };
});

/**
 * The status may be 0, unlike the task id. Missing gaps stay undefined and are not turned into an
 * empty list, and created_at is any text that isn't blank, not a parsed date.
 */
const readSaveResult = record<SummaryWorkspaceSaveResult>((field) => ({
  finish_status: field('finish_status', optional(requireFinishStatus)),
  gaps: field('gaps', optional(listOf(decodeCoverageGap))),
  task_id: field('task_id', requirePositiveInteger),
  task_no: field('task_no', requireText),
  status: field('status', requireCount),
  created_at: field('created_at', requireText),
}));

/**
 * The second argument is the root of every path in the messages, so changing it changes the texts
 * that the tests compare. These four throw on a bad answer and never return a partial one.
 */
export const decodeSummaryWorkspaceCapabilities = (value: unknown) => readCapabilities(value, 'capabilities');
export const decodeSummaryWorkspaceTurn = (value: unknown) => readTurn(value, 'turn');
export const decodeSummaryWorkspaceHistory = (value: unknown) => readHistory(value, 'history');
export const decodeSummaryWorkspaceSaveResult = (value: unknown) => readSaveResult(value, 'save_result');
