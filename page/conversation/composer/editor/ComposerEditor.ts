import { type AnyExtension, Editor, type JSONContent } from '@tiptap/core';
import { Fragment, type Node, Slice } from '@tiptap/pm/model';
import { EditorState, Selection, TextSelection, type Transaction } from '@tiptap/pm/state';
import type { EditorProps } from '@tiptap/pm/view';
import StarterKit from '@tiptap/starter-kit';
import { afterDialogs } from '@/framework/controls/afterDialogs';
import { isSafeUrl } from '@/framework/format/security';
import { RestoredPrefix } from '../attempts/restoredPrefix';
import { AttachmentNode } from '../parts/attachmentNode';
import { paragraphOf } from '../text/inlineNodes';
import { UndoSteps } from './undoSteps';

/** What is typed is what is sent, so nothing formats by itself. Only pasted links stay. */
const plainKit = StarterKit.configure({
  blockquote: false,
  bold: false,
  bulletList: false,
  code: false,
  codeBlock: false,
  dropcursor: false,
  heading: false,
  horizontalRule: false,
  italic: false,
  listItem: false,
  listKeymap: false,
  orderedList: false,
  // A copied line says, wherever it is pasted, that it is no paragraph of its own.
  paragraph: { HTMLAttributes: { style: 'margin: 0' } },
  strike: false,
  trailingNode: false,
  underline: false,
  link: { autolink: false, linkOnPaste: false, openOnClick: false, isAllowedUri: (url) => isSafeUrl(url) },
});

interface ComposerEditorOptions {
  extensions: AnyExtension[];
  editorProps: EditorProps;
  /** A new beginning by `reset` is a change, but no edit. */
  onChange(isEdit: boolean): void;
  onBlur(): void;
}

/** The composer's rich-text field. Its content can be read before it is mounted and after. */
export class ComposerEditor {
  readonly #editor: Editor;
  readonly #onChange: ComposerEditorOptions['onChange'];
  readonly #restored = new RestoredPrefix<Node>((a, b) => a.eq(b));
  /** Since the field last lost the focus. A press sets the caret itself. */
  #isPressed = false;

  constructor({ extensions, editorProps, onChange, onBlur }: ComposerEditorOptions) {
    this.#onChange = onChange;
    this.#editor = new Editor({
      element: null,
      extensions: [plainKit, UndoSteps, AttachmentNode, ...extensions],
      content: { type: 'doc', content: [paragraphOf([])] },
      editorProps,
      injectCSS: false,
      enableInputRules: false,
      enablePasteRules: false,
      coreExtensionOptions: { clipboardTextSerializer: { blockSeparator: '\n' } },
      onUpdate: () => onChange(true),
      onFocus: () => this.#isPressed || this.#keepCaret(),
      onBlur: () => {
        this.#isPressed = false;
        onBlur();
      },
    });
  }

  /** The element itself becomes the field. Answers the unmount. */
  mount(element: HTMLElement): () => void {
    this.#editor.mount({ mount: element });
    return () => this.#editor.unmount();
  }

  get isMounted(): boolean {
    return !this.#editor.isDestroyed;
  }

  get state(): EditorState {
    return this.#editor.state;
  }

  get document(): JSONContent {
    return this.#editor.getJSON();
  }

  get isEmpty(): boolean {
    return this.#editor.isEmpty;
  }

  get hasFocus(): boolean {
    return this.isMounted && this.#editor.view.hasFocus();
  }

  get plainText(): string {
    return this.#editor.getText({ blockSeparator: '\n' });
  }

  /** Where the first line begins in the window. */
  get startRect(): DOMRect | null {
    if (!this.isMounted) return null;
    const { left, top, bottom } = this.#editor.view.coordsAtPos(1);
    return new DOMRect(left, top, 0, bottom - top);
  }

  /** At once: the library's own command waits for a frame, and keys pressed until then would be lost. */
  focus(): void {
    const take = () => this.isMounted && this.#editor.view.focus();
    take();
    // A chat may be opened, or a selection ended, from a dialog that is only about to close.
    if (this.isMounted && !this.#editor.view.hasFocus()) afterDialogs(take);
  }

  /** Begins anew, without a history: undoing must not bring back what was sent, nor take away a draft. */
  reset(blocks: readonly JSONContent[] = [paragraphOf([])]): void {
    const { schema, plugins } = this.state;
    const doc = schema.topNodeType.create(null, this.#fragmentOf(blocks));
    this.#restored.reset();
    this.#editor.view.updateState(EditorState.create({ doc, plugins, selection: Selection.atEnd(doc) }));
    this.#showEnd();
    this.#onChange(false);
  }

  /** In place of the selection. */
  insert(nodes: readonly JSONContent[]): void {
    if (nodes.length > 0) this.insertSlice(new Slice(this.#fragmentOf(nodes), 0, 0));
  }

  insertSlice(slice: Slice): void {
    this.#change((tr) => tr.replaceSelection(slice).scrollIntoView());
  }

  replace({ from, to }: { from: number; to: number }, nodes: readonly JSONContent[]): void {
    this.#change((tr) => tr.replaceWith(from, to, this.#fragmentOf(nodes)));
  }

  /** In place of one node within a line, and not the user's doing: it is no step to undo, and what was put back stays so. */
  exchange(place: number, nodes: readonly JSONContent[]): void {
    const restored = this.#restored.place(this.state.doc.children, []);
    this.#change((tr) => tr.replaceWith(place, place + 1, this.#fragmentOf(nodes)).setMeta('addToHistory', false));
    this.#restored.reset();
    this.#restored.place([], this.state.doc.children.slice(0, restored));
  }

  /** Puts the caret behind what is selected. */
  collapseSelection(): void {
    this.#change((tr) => tr.setSelection(TextSelection.between(tr.selection.$to, tr.selection.$to, -1)));
  }

  /** The editor library would take all lines for one, and the browser a mention for the end of a line. */
  selectLineAt(place: number): boolean {
    const { doc } = this.state;
    const isInLine = (at: number) => !['hardBreak', 'paragraph', undefined].includes(doc.nodeAt(at)?.type.name);
    // A press at the field's edge lies outside its lines.
    let { from, to } = Selection.near(doc.resolve(place));
    while (isInLine(from - 1)) from--;
    while (isInLine(to)) to++;
    this.#change((tr) => tr.setSelection(TextSelection.create(tr.doc, from, to)));
    return true;
  }

  notePress(): void {
    this.#isPressed = true;
  }

  /** A caret that comes to the start just after the focus is a slip to the editor library, which puts the last one back. */
  admitStart({ button, shiftKey, clientX: left, clientY: top }: MouseEvent): void {
    if (button !== 0 || shiftKey || this.#editor.view.posAtCoords({ left, top })?.pos !== 1) return;
    this.#change((tr) => tr.setSelection(Selection.atStart(tr.doc)));
  }

  moveCaretToEnd(): void {
    this.#change((tr) => tr.setSelection(Selection.atEnd(tr.doc)).scrollIntoView());
  }

  /** Puts back what could not be sent, without disturbing the caret of somebody who is typing. */
  restoreBlocks(blocks: readonly JSONContent[]): void {
    if (blocks.length === 0) return;
    const returning = this.#fragmentOf(blocks);
    const current = this.isEmpty ? [] : this.state.doc.children;
    const index = this.#restored.place(current, returning.content);
    this.#change((tr) => {
      tr.setMeta('addToHistory', false);
      if (current.length > 0) return tr.insert(Fragment.from(current.slice(0, index)).size, returning);
      tr.replaceWith(0, tr.doc.content.size, returning);
      return tr.setSelection(Selection.atEnd(tr.doc));
    });
    if (current.length === 0) this.#showEnd();
  }

  /** Where one goes on with a long text that comes back. The editor library scrolls only a field that has the focus. */
  #showEnd(): void {
    if (!this.isMounted) return;
    const { dom } = this.#editor.view;
    dom.scrollTop = dom.scrollHeight;
  }

  /** With the focus the browser puts it at the start. If the page is busy just then, the editor library believes it. */
  #keepCaret(): void {
    const { view } = this.#editor;
    const caret = getSelection();
    if (!caret?.anchorNode || view.posAtDOM(caret.anchorNode, caret.anchorOffset) !== 1) return;
    view.focus();
  }

  #fragmentOf(nodes: readonly JSONContent[]): Fragment {
    return Fragment.fromArray(nodes.map((node) => this.#editor.schema.nodeFromJSON(node)));
  }

  #change(edit: (tr: Transaction) => Transaction): void {
    if (this.isMounted) this.#editor.view.dispatch(edit(this.state.tr));
  }
}
