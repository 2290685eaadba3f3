import { Extension } from '@tiptap/core';
import { closeHistory } from '@tiptap/pm/history';
import type { Transaction } from '@tiptap/pm/state';
import { ReplaceStep } from '@tiptap/pm/transform';

type Deed = 'typing' | 'erasing' | 'putting in';

/**
 * The editor library undoes at once whatever was done within half a second. Here only what belongs together goes
 * together: a run of letters and new lines, a run of erasing, or the parts of what is put in.
 */
export const UndoSteps = Extension.create<object, { last?: Deed }>({
  name: 'undoSteps',
  addStorage: () => ({}),

  dispatchTransaction({ transaction, next }) {
    if (transaction.docChanged) {
      const deed = deedOf(transaction);
      // An input method may select within the word that it composes.
      const isOver = !this.editor.state.selection.empty && !transaction.getMeta('composition');
      const isNew = deed !== this.storage.last || transaction.getMeta('paste') || isOver;
      if (isNew) closeHistory(transaction);
      this.storage.last = deed;
    }
    next(transaction);
  },

  // The library takes a redo that finds nothing for an undo if the key comes as a small letter, as with Caps Lock.
  addKeyboardShortcuts() {
    return { 'Shift-Mod-z': () => this.editor.commands.redo() || true };
  },
});

function deedOf(transaction: Transaction): Deed {
  if (transaction.getMeta('composition')) return 'typing';
  const [step] = transaction.steps;
  const added = step instanceof ReplaceStep ? step.slice.content : undefined;
  if (added?.size === 0) return 'erasing';
  return added?.size === 1 && added.firstChild?.type.name !== 'attachment' ? 'typing' : 'putting in';
}
