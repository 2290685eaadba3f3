import { toast } from '@/framework/controls/toast';
import { t } from '@/framework/text/i18n';
import { SummaryFailure } from '../../service/httpClient';
import { type SummaryStreamEvent, streamRefinePersonalSummary, streamRefineSummary } from '../../service/streams';
import { isByPerson, shouldOperateOnTeamSummary } from '../model/detailRules';
import type { SummaryDetailVM } from '../model/SummaryDetailVM';
import { appendInstruction } from '../model/scheduleInstruction';
import type { DetailState, RefineTarget } from '../model/state';
import { StreamedText } from '../model/streamedText';

/** Which text a refinement or another run is about. */
export function targetOf(state: DetailState): RefineTarget {
  if (shouldOperateOnTeamSummary(state)) return 'team';
  return isByPerson(state) ? 'personal' : 'summary';
}

/** Whether there is a text that feedback could be about. */
export function hasRefineBase(state: DetailState): boolean {
  return Boolean(targetOf(state) === 'personal' ? state.personalResult?.id : state.detail?.result_id);
}

const OUTCOME_FIELDS = [
  'result_id',
  'version',
  'version_id',
  'content',
  'citations',
  'team_citations',
  'generated_at',
] as const;

function isOutcome(event: SummaryStreamEvent): boolean {
  return event.type === 'done' && OUTCOME_FIELDS.some((field) => event[field] !== undefined);
}

/**
 * Has the service rewrite a result. The new text grows over the stored one, which is replaced only by a whole outcome.
 * It fails when the service gave none, also when the stream merely broke off.
 */
export async function refine(vm: SummaryDetailVM, taskId: number, feedback: string): Promise<void> {
  const target = targetOf(vm.state);
  const text = new StreamedText((content) => vm.patch({ refinement: { target, content } }));
  let outcome: SummaryStreamEvent | undefined;
  vm.patch({ refinement: { target } });
  try {
    await requestRefinement(vm, taskId, feedback, (event) => {
      if (event.type === 'error') throw noText(event.message);
      text.take(event);
      if (isOutcome(event)) outcome = event;
    });
    if (!outcome) throw noText();
    vm.patch({ ...applyOutcome(vm.state, target, { ...outcome, content: outcome.content || text.text }, feedback) });
    toast.success(t('summary.detail.refineSuccess', { values: { version: outcome.version ?? '' } }));
  } catch (failure) {
    // The text may have been changed elsewhere. Feedback to the old one would be refused, too.
    if (failure instanceof SummaryFailure) void vm.loadDetail();
    throw failure;
  } finally {
    text.stop();
    vm.patch({ refinement: undefined });
  }
  // The outcome tells of its text only. The load also marks it as read, for the user has been watching.
  void vm.loadDetail();
}

/** With the service's own words, if it had any. */
const noText = (message = '') => new SummaryFailure(message, {});

async function requestRefinement(
  { state, signal }: SummaryDetailVM,
  taskId: number,
  feedback: string,
  onEvent: (event: SummaryStreamEvent) => void,
): Promise<void> {
  const { personalResult, detail } = state;
  if (targetOf(state) === 'personal') {
    const { id = 0, version = 0 } = personalResult ?? {};
    const body = { feedback, base_result_id: id, base_version: version };
    await streamRefinePersonalSummary(taskId, body, { signal, onEvent });
  } else {
    await streamRefineSummary(taskId, { feedback, base_result_id: detail?.result_id ?? 0 }, { signal, onEvent });
  }
}

function applyOutcome(
  state: DetailState,
  target: RefineTarget,
  outcome: SummaryStreamEvent & { content: string },
  feedback: string,
): Partial<DetailState> {
  const { detail, personalResult, members, uid } = state;
  const instruction = appendInstruction(state, feedback);
  const { type: _type, delta: _delta, stage: _stage, message: _message, ...fields } = outcome;
  const { result_id, version_id: _versionId, msg_count: _count, ...result } = fields;
  if (target !== 'personal') {
    const stored = detail?.result;
    return {
      ...instruction,
      detail: detail && {
        ...detail,
        result_id: result_id ?? detail.result_id,
        result: stored && { ...stored, ...result, version: result.version ?? stored.version },
      },
    };
  }
  const { content, citations } = result;
  return {
    ...instruction,
    personalResult: personalResult && {
      ...personalResult,
      ...result,
      id: result_id ?? personalResult.id,
      version: result.version ?? personalResult.version,
      msg_count: outcome.msg_count ?? personalResult.msg_count,
    },
    // A report that the team has already shows the new text too.
    members: members.map((member) =>
      member.user_id === uid ? { ...member, content, citations: citations ?? member.citations } : member,
    ),
  };
}
