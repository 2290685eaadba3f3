import type { EditorProps } from '@tiptap/pm/view';
import { isMiddleClick } from '@/framework/focus/writing';
import type { Attachment } from '../../contracts';
import { distrustPasted, sliceOfText } from './cleanPasted';
import { decideComposerPaste, snapshotComposerClipboard } from './pasteDecision';
import { htmlOfLines, pastedLines } from './pastedLines';
import { type PasteTarget, pasteRichText } from './richTextPaste';
import { notifySecretPaste } from './secretGuard';

interface Pictures {
  find(id: string): Attachment | undefined;
  add(file: File): Attachment;
}

/** Those that were copied last, in any composer of the page: the clipboard holds only their names. */
let copied: ReadonlyMap<string, File> = new Map();

/** How the editor takes in what is pasted or dropped. */
export function createPasteProps(target: PasteTarget, pictures: Pictures) {
  // A copy is a picture of its own: the first one may still be fetched, and is sent only once.
  const copyPicture = (id: string) => {
    const file = pictures.find(id)?.file ?? copied.get(id);
    return file && pictures.add(file);
  };
  const logFailure = (error: unknown) => console.error('[MessageInput] paste failed', error);

  return {
    transformCopied(slice) {
      const found = new Map<string, File>();
      slice.content.descendants(({ type, attrs: { id } }) => {
        const picture = type.name === 'attachment' ? pictures.find(id) : undefined;
        if (picture) found.set(id, picture.file);
      });
      if (found.size > 0) copied = found;
      return slice;
    },

    transformPastedHTML: (html) => htmlOfLines(pastedLines(html)),
    clipboardTextParser: (text, _context, _plain, view) => sliceOfText(text, view.state.schema),
    transformPasted: (slice, view) =>
      view.dragging ? slice : distrustPasted(slice, { members: target.members(), copyPicture }),

    handlePaste(view, { clipboardData }) {
      if (!clipboardData) return false;
      if (isMiddleClick() && !view.hasFocus()) return true;
      const decision = decideComposerPaste(snapshotComposerClipboard(clipboardData));
      if (decision.kind === 'block-secret') notifySecretPaste(decision.value);
      else if (decision.kind === 'files') target.addFiles(decision.files).catch(logFailure);
      else if (decision.kind === 'plain-text') view.pasteText(decision.text);
      else if (decision.kind === 'html') view.pasteHTML(decision.html);
      else if (decision.kind === 'zuno-rich-text') pasteRichText(decision.payload, target).catch(logFailure);
      return decision.kind !== 'default';
    },

    // Dropped files are the conversation's; the address that comes along with them is not wanted as text.
    handleDrop: (view, { dataTransfer }) => !view.dragging && Boolean(dataTransfer?.files.length),
  } satisfies EditorProps;
}
