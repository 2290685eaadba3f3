import type { DictationTarget, TextRange } from '@/framework/format/dictatedText';
import type { VoiceMode } from '../clients/utterance';

/** The text that is dictated into. Its ranges count in whatever way the field does. */
export interface DictationField {
  hasFocus(): boolean;
  text(): string;
  /** The caret or the selection. */
  selection(): TextRange;
  /** Of a range that reaches beyond the end, as much as is there. */
  textIn(range: TextRange): string;
  find(text: string): TextRange | undefined;
  apply(text: string, target: DictationTarget, range: TextRange): void;
}

/** The field as it was when a recording began. */
export interface Capture {
  text: string;
  textBefore: string;
  range: TextRange;
  selectedText: string;
}

const before = ({ from }: TextRange): TextRange => ({ from: 0, to: from });

export function capture(field: DictationField): Capture {
  const range = field.selection();
  return { text: field.text(), textBefore: field.textIn(before(range)), range, selectedText: field.textIn(range) };
}

export function textToEdit({ selectedText, text }: Capture): string {
  return selectedText || text;
}

/** Where a result belongs. The user may have typed meanwhile, and only what the recogniser has seen is replaced. */
export function placeResult(field: DictationField, mode: VoiceMode, then: Capture): [DictationTarget, TextRange] {
  if (mode === 'append_only') {
    // An edit further ahead has moved the place, which may now lie inside a word.
    const isInPlace = field.textIn(before(then.range)) === then.textBefore;
    return ['insert', isInPlace ? then.range : field.selection()];
  }
  if (then.selectedText && field.textIn(then.range) === then.selectedText) return ['selection', then.range];
  if (!then.selectedText && field.text() === then.text) return ['all', then.range];
  const heard = textToEdit(then);
  // Where the same words stand twice, nothing tells which were meant.
  const isUnique = [then.text, field.text()].every((text) => text.indexOf(heard) === text.lastIndexOf(heard));
  const moved = isUnique && field.find(heard);
  return moved ? ['selection', moved] : ['insert', field.selection()];
}
