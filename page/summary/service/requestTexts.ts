// What a summary is asked for, as people type, dictate or compose it from a template.
import { cutText } from '@/framework/format/cutText';
import { type DictationTarget, type TextRange, withTranscription } from '@/framework/format/dictatedText';

/** Of a template's text, and of a request made from one. */
export const TEMPLATE_CONTENT_MAX_LENGTH = 2000;
/** Of any other request, and of feedback on a result. */
export const SUMMARY_INPUT_MAX_LENGTH = 2000;
/** Of a summary that the agent wrote. */
export const SUMMARY_TITLE_MAX_LENGTH = 100;
/** Of the saved request of an agent's task, in code points. */
export const AGENT_GENERATION_INPUT_MAX_LENGTH = 8192;

// A template writes these in front of its two lines, in the locale of whoever chose it.
const CONTENT_LABELS = ['内容重点', '总结内容', 'Content focus', 'Summary content'];
const TOPIC_LABELS = ['总结主题', '主题', 'Summary topic', 'Topic'];

const CONTENT_LABEL = new RegExp(String.raw`^(?:${CONTENT_LABELS.join('|')})\s*[:：]\s*`, 'im');
const ANY_LABEL = new RegExp(String.raw`^(?:${[...CONTENT_LABELS, ...TOPIC_LABELS].join('|')})\s*[:：]\s*(?=\S)`, 'i');

/** The line that says most of what is wanted, without its label. */
export function deriveSummaryTitle(request: string): string {
  const text = request.trim();
  const lines = text.split('\n').map((line) => line.trim());
  const line = lines.find((candidate) => CONTENT_LABEL.test(candidate)) ?? lines.find(Boolean) ?? text;
  return line.replace(ANY_LABEL, '').trim();
}

/** The part of a request or title that stands as a summary's heading. */
export function deriveSummaryDisplayContent(text: string): string {
  const trimmed = text.trim();
  return trimmed.slice(contentStart(trimmed)).trim();
}

/** Limits what follows the content label. What stands before it came from the template and is kept. */
export function limitTemplateSummaryContent(text: string, limit: number): string {
  const start = contentStart(text);
  return text.slice(0, start) + cutText(text.slice(start), limit);
}

function contentStart(text: string): number {
  const label = CONTENT_LABEL.exec(text);
  return label ? label.index + label[0].length : 0;
}

/** A request field's text after dictation. Only the agent's field counts code points. */
export function applyRegenerateVoiceInput(
  current: string,
  spoken: string,
  target: DictationTarget,
  selection: TextRange | undefined,
  limit: number,
  countsCodePoints = false,
): string {
  if (!countsCodePoints) return withTranscription(current, spoken, target, selection, limit);
  const kept = withTranscription(current, '', target, selection);
  const fitting = [...spoken].slice(0, Math.max(0, limit - [...kept].length)).join('');
  return withTranscription(current, fitting, target, selection);
}
