import type { Node } from '@tiptap/pm/model';
import { Selection } from '@tiptap/pm/state';
import type { Subscriber } from '@/imClient/records';
import { parseMentionMarkers } from '../text/dictatedMentions';
import { buildMemberInfos } from '../text/memberInfos';
import type { ComposerEditor } from './ComposerEditor';

interface Range {
  from: number;
  to: number;
}

interface Transcription {
  text: string;
  /** What the text replaces: everything, or what was selected when the recording began. Else it goes to the caret. */
  mode?: 'all' | 'selection';
  selectedText?: string;
  range?: Range;
}

/** For the dictation button. @public */
export function applyTranscription(
  editor: ComposerEditor,
  transcription: Transcription,
  members: readonly Subscriber[],
) {
  const { text, mode, selectedText, range } = transcription;
  const { doc } = editor.state;
  const nodes = parseMentionMarkers(text, buildMemberInfos(members));
  const whole = { from: Selection.atStart(doc).from, to: Selection.atEnd(doc).to };
  if (mode === 'all') editor.replace(whole, nodes);
  else if (mode === 'selection' && selectedText) {
    const stillFits = range && range.to <= whole.to;
    editor.replace(stillFits ? range : (findText(doc, selectedText) ?? whole), nodes);
  } else editor.insert(nodes);
  editor.focus();
}

function findText(doc: Node, text: string): Range | undefined {
  let found: Range | undefined;
  doc.descendants((node, position) => {
    const index = node.text?.indexOf(text) ?? -1;
    if (index >= 0) found ??= { from: position + index, to: position + index + text.length };
  });
  return found;
}
