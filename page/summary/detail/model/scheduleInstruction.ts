// What a schedule asks for at every run: the request that the summary was made from, and the wishes voiced since.
import { savedGenerationRequirement } from '../../service/generationConfig';
import { type SummaryVersion, TriggerType } from '../../service/records';
import type { DetailState } from './state';

const isReset = ({ operation_type = 'generate' }: SummaryVersion) =>
  ['generate', 'regenerate', 'scheduled_generate'].includes(operation_type);

const noteOf = ({ operation_note }: SummaryVersion) => operation_note?.trim() ?? '';

const lines = (...texts: string[]) => texts.filter(Boolean).join('\n');

function versionsInOrder({ versions, personalVersions }: DetailState): SummaryVersion[] {
  return [...versions.versions, ...personalVersions.versions].sort((a, b) => a.version - b.version);
}

/** The feedback given since the text was last written from scratch. */
function refinementNotesSinceLastReset(state: DetailState): string[] {
  const versions = versionsInOrder(state);
  return feedbackIn(versions.slice(versions.findLastIndex(isReset) + 1));
}

function feedbackIn(versions: SummaryVersion[]): string[] {
  return versions
    .filter(({ operation_type }) => operation_type === 'refine')
    .map(noteOf)
    .filter(Boolean);
}

export function defaultScheduleInstruction(state: DetailState): string {
  const { detail, pendingScheduleInstruction } = state;
  const pending = pendingScheduleInstruction.trim();
  if (pending) return pending;
  const saved = savedGenerationRequirement(detail).trim();
  // The agent's versions say what came out. What its runs are asked for is saved with the task.
  const isSavedFirst = detail?.trigger_type === TriggerType.AGENT && saved !== '';
  const versions = versionsInOrder(state);
  // A version that doesn't say how it came about says nothing of the request either.
  const isRequest = (version: SummaryVersion) => Boolean(version.operation_type) && isReset(version);
  const request = versions.filter(isRequest).map(noteOf).findLast(Boolean);
  const feedback = feedbackIn(versions.slice(versions.findLastIndex(isRequest) + 1));
  return lines(isSavedFirst ? saved : (request ?? saved), ...feedback);
}

/** Completes a schedule's own instruction by what was asked for since. */
export function scheduleInstructionForConfig(state: DetailState, instruction = ''): string {
  const own = instruction.trim();
  if (!own) return defaultScheduleInstruction(state);
  return lines(own, ...refinementNotesSinceLastReset(state).filter((note) => !own.includes(note)));
}

type InstructionChange = Pick<DetailState, 'pendingScheduleInstruction' | 'scheduleItem'>;

/** After a refinement: later runs heed it too. */
export function appendInstruction(state: DetailState, note: string): Partial<InstructionChange> {
  const { scheduleItem } = state;
  if (!note.trim()) return {};
  const base = scheduleItem?.generation_instruction || defaultScheduleInstruction(state);
  const instruction = lines(base.trim(), note.trim());
  return {
    pendingScheduleInstruction: instruction,
    scheduleItem: scheduleItem && { ...scheduleItem, generation_instruction: instruction },
  };
}

/** After another request, for a text from scratch or for a schedule: it is all that counts. */
export function resetInstruction({ scheduleItem }: DetailState, text: string): Partial<InstructionChange> {
  const instruction = text.trim();
  if (!instruction) return {};
  return {
    pendingScheduleInstruction: instruction,
    scheduleItem: scheduleItem && { ...scheduleItem, title: instruction, generation_instruction: instruction },
  };
}
