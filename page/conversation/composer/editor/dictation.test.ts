/*
 * Checks dictation against a real editor: where the text lands, what the recogniser gets to read,
 * and who has the focus afterwards. Each test mounts its own editor and unmounts it when finished.
 */
import Mention from '@tiptap/extension-mention';
import { expect, it, onTestFinished } from 'vitest';
import { parseDraftToContent } from '../text/mentionMarker';
import { draftTextOf } from '../text/serializeEditor';
import { ComposerEditor } from './ComposerEditor';
import { applyTranscription, dictationFieldOf } from './dictation';

// With no mode the text goes to the caret, which `reset` leaves at the end. The range 1 to 4
// covers "one" and wins over the selected text "two". No single text node holds "two three", so
// there the whole content is replaced.
it.each<[Omit<Parameters<typeof applyTranscription>[1], 'text'>, string]>([
  [{}, 'one two\nthree@[u1:Ann] hi'],
  [{ mode: 'all' }, '@[u1:Ann] hi'],
  [{ mode: 'selection', selectedText: 'two' }, 'one @[u1:Ann] hi\nthree'],
  [{ mode: 'selection', selectedText: 'two', range: { from: 1, to: 4 } }, '@[u1:Ann] hi two\nthree'],
  [{ mode: 'selection', selectedText: 'two three' }, '@[u1:Ann] hi'],
])('a dictation for %o', (where, expected) => {
  const editor = new ComposerEditor({ extensions: [Mention], editorProps: {}, onChange() {}, onBlur() {} });
  onTestFinished(editor.mount(document.createElement('div')));
  editor.reset(parseDraftToContent('one two\nthree'));
  applyTranscription(editor, { text: '@Ann hi', ...where }, [{ uid: 'u1', name: 'Ann' }]);
  expect(draftTextOf(editor.document)).toBe(expected);
});

it('tells the recogniser the text as it reads, and keeps the pictures through an edit', () => {
  const editor = new ComposerEditor({ extensions: [Mention], editorProps: {}, onChange() {}, onBlur() {} });
  onTestFinished(editor.mount(document.createElement('div')));
  editor.reset(parseDraftToContent('@[u1:Ann] one\ntwo'));
  editor.insert([{ type: 'attachment', attrs: { id: 'picture' } }]);
  const field = dictationFieldOf(editor, () => []);
  expect(field.text()).toBe('@Ann one\ntwo');

  // Reaches around the paragraph, as selecting everything does. The picture lies inside and comes
  // back behind the new text.
  field.apply('new', 'selection', { from: 0, to: editor.state.doc.content.size });
  expect(editor.document.content).toMatchObject([{ content: [{ text: 'new' }, { attrs: { id: 'picture' } }] }]);
});

it('takes the focus from a button, but from nobody who types elsewhere', () => {
  const editor = new ComposerEditor({ extensions: [Mention], editorProps: {}, onChange() {}, onBlur() {} });
  // Stands in the page, since a detached element cannot take the focus.
  const place = document.body.appendChild(document.createElement('div'));
  onTestFinished(editor.mount(place));
  const focused = ['input', 'button'].map((tag) => {
    const other = place.appendChild(document.createElement(tag));
    other.focus();
    applyTranscription(editor, { text: 'hi' }, []);
    return document.activeElement !== other;
  });
  // Comes before the check, so that a failure leaves nothing behind in the page.
  place.remove();
  expect(focused).toEqual([false, true]);
});
