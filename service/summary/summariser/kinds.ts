import type { Language } from '../../domain/Refusal';

/** What a statement is to its readers. */
export type Kind = 'decision' | 'task' | 'question' | 'other';

export const HEADINGS: Record<Kind, Record<Language, string>> = {
  decision: { 'zh-CN': '决定', 'en-US': 'Decisions' },
  task: { 'zh-CN': '任务', 'en-US': 'Tasks' },
  question: { 'zh-CN': '疑问', 'en-US': 'Questions' },
  other: { 'zh-CN': '其他要点', 'en-US': 'Other points' },
};

const TASK =
  /\b(i will|i'll|i take|can you|could you|please|by (mon|tues|wednes|thurs|fri)day|by tomorrow|need(s|ed)? to|has to|todo|to do)\b|- \[ \]|我来|我先|负责|请|需要|待办|之前|前提交/i;
const DECISION =
  /\b(decided|agreed|settle[sd]?|convinced|approved|sold|deal|it stays|then we|goes out|(is|are) done)\b|决定|同意|确定|就这么|定了|通过了/i;
const QUESTION = /[?？]["”’']?$/;

/** A request to do something stays a task when it is put as a question. */
export function kindOf(text: string): Kind {
  const end = text.trimEnd();
  if (DECISION.test(end) && !QUESTION.test(end)) return 'decision';
  if (TASK.test(end)) return 'task';
  return QUESTION.test(end) ? 'question' : 'other';
}

const WANTED: [Kind, RegExp][] = [
  ['decision', /decision|decid|conclu|决定|决策|结论/i],
  ['task', /task|to-?do|action|owner|next step|任务|待办|负责/i],
  ['question', /question|open point|issue|risk|问题|疑问|风险/i],
];

/** The kinds that a request names. */
export function wantedKinds(request: string): Kind[] {
  return WANTED.filter(([, cue]) => cue.test(request)).map(([kind]) => kind);
}
