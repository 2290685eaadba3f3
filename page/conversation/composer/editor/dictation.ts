/*
 * Lets dictated text be read from and written into the composer's editor. Positions are those of
 * the editor's document, while the text read from it shows mentions as names and leaves pictures
 * out. Both `apply` and direct callers end in `applyTranscription`, which picks the place, puts
 * the pictures back and then sees to the focus.
 */
import type { JSONContent } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { Selection } from '@tiptap/pm/state';
import type { TextRange } from '@/framework/format/dictatedText';
import type { Subscriber } from '@/imClient/records';
import type { DictationField } from '@/voice/controls/placement';
import { parseMentionMarkers } from '../text/dictatedMentions';
import { buildMemberInfos } from '../text/memberInfos';
import type { ComposerEditor } from './ComposerEditor';

interface Transcription {
  text: string;
  /** What the text replaces: everything, or what was selected when the recording began. Else it goes to the caret. */
  mode?: 'all' | 'selection';
  selectedText?: string;
  range?: TextRange;
}

/** The editor as the microphone button sees it. */
export function dictationFieldOf(editor: ComposerEditor, members: () => readonly Subscriber[]): DictationField {
  function textIn({ from, to }: TextRange): string {
    const { doc } = editor.state;
    // A range may be older than the document, and a position past its end would throw.
    return doc.textBetween(Math.min(from, doc.content.size), Math.min(to, doc.content.size), '\n', spokenTextOf);
  }
  return {
    textIn,
    text: () => textIn(wholeOf(editor.state.doc)),
    hasFocus: () => editor.hasFocus,
    selection: () => ({ from: editor.state.selection.from, to: editor.state.selection.to }),
    find: (text) => findText(editor.state.doc, text),
    apply(text, target, range) {
      // An empty range gives an empty `selectedText`, and the text then goes to the caret.
      const where = target === 'insert' ? {} : { mode: target, selectedText: textIn(range), range };
      applyTranscription(editor, { text, ...where }, members());
    },
  };
}

export function applyTranscription(
  editor: ComposerEditor,
  transcription: Transcription,
  members: readonly Subscriber[],
) {
  const { text, mode, selectedText, range } = transcription;
  const { doc } = editor.state;
  const nodes = parseMentionMarkers(text, buildMemberInfos(members));
  const whole = wholeOf(doc);
  // The recogniser never saw the pictures, so they stay.
  const replace = (part: TextRange) => editor.replace(part, [...nodes, ...picturesIn(doc, part)]);
  if (mode === 'all') replace(whole);
  else if (mode === 'selection' && selectedText) {
    // A range that ends within the document is taken as it is; otherwise the text is searched for,
    // and failing that everything is replaced.
    const stillFits = range && range.to <= doc.content.size;
    replace(stillFits ? within(whole, range) : (findText(doc, selectedText) ?? whole));
  } else {
    // `insert` replaces the selection, so without this the selected words would be lost.
    editor.collapseSelection();
    editor.insert(nodes);
  }
  // Whoever types elsewhere by now would go on in this editor, and send the rest to the wrong chat.
  if (!document.activeElement?.matches('input, textarea, [contenteditable="true"]')) editor.focus();
}

function wholeOf(doc: Node): TextRange {
  return { from: Selection.atStart(doc).from, to: Selection.atEnd(doc).to };
}

/** Selecting everything reaches around the paragraphs, where no text can stand. */
function within(whole: TextRange, { from, to }: TextRange): TextRange {
  // For one paragraph "one two", 0 to 9 becomes 1 to 8.
  return { from: Math.max(from, whole.from), to: Math.min(to, whole.to) };
}

function spokenTextOf({ type, attrs }: Node): string {
  if (type.name === 'mention') return `@${attrs.label || attrs.id}`;
  return type.name === 'hardBreak' ? '\n' : '';
}

function picturesIn(doc: Node, { from, to }: TextRange): JSONContent[] {
  const pictures: JSONContent[] = [];
  // `void` matters: a callback that returns false keeps `nodesBetween` out of a node's children,
  // and the pictures inside paragraphs would be missed.
  doc.nodesBetween(from, to, (node) => void (node.type.name === 'attachment' && pictures.push(node.toJSON())));
  return pictures;
}

/**
 * Finds the first match within a single text node, not across lines or mentions. In "one two",
 * "two" has index 4 in a node at position 1, which gives 5 to 8.
 */
function findText(doc: Node, text: string): TextRange | undefined {
  let found: TextRange | undefined;
  doc.descendants((node, position) => {
    const index = node.text?.indexOf(text) ?? -1;
    if (index >= 0) found ??= { from: position + index, to: position + index + text.length };
  });
  return found;
}
