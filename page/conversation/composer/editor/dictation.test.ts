import Mention from '@tiptap/extension-mention';
import { expect, it, onTestFinished } from 'vitest';
import { parseDraftToContent } from '../text/mentionMarker';
import { draftTextOf } from '../text/serializeEditor';
import { ComposerEditor } from './ComposerEditor';
import { applyTranscription } from './dictation';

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
