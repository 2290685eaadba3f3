import type { JSONContent } from '@tiptap/core';
import { textOf } from '@/imClient/contents';
import type { EditorContentBlock, TextBlock } from '../../contracts';
import type { PriorityRegistry } from './priorityRegistry';

type PartBlock = Exclude<EditorContentBlock, TextBlock>;

interface CaptureContext {
  inlineFile(id: string): File | undefined;
}

/** Says how one kind of editor node that is not text is sent. The node's `id` attribute names it. */
export interface EditorComposePartExtension {
  id: string;
  priority?: number;
  /** Whether the node stands within a paragraph, which is the default, or beside them. */
  placement?: 'inline' | 'block';
  /** Without "dedupe", two nodes of one id make the compose unsendable. */
  duplicatePolicy?: 'dedupe';
  canCapture(node: JSONContent): boolean;
  /** None leaves the node out. */
  toSendBlock(node: JSONContent, context: CaptureContext): PartBlock | undefined;
  /** What goes back into the editor when the part was not sent; by default the node itself. */
  restore?(node: JSONContent): JSONContent;
  /** The part is on its way and will not come back. */
  dispose?(node: JSONContent): void;
}

export interface EditorComposePart {
  node: JSONContent;
  block: PartBlock;
  extension: EditorComposePartExtension;
}

export const attachmentPart: EditorComposePartExtension = {
  id: 'attachment',
  duplicatePolicy: 'dedupe',
  canCapture: ({ type }) => type === 'attachment',
  toSendBlock({ attrs }, { inlineFile }) {
    const id = textOf(attrs?.id);
    const file = inlineFile(id);
    return file && { type: 'file', id, file };
  },
};

/** In document order. Throws for a part that could not be told from another, or not be put back. */
export function captureComposeParts(
  document: JSONContent,
  registry: PriorityRegistry<EditorComposePartExtension>,
  context: CaptureContext,
): EditorComposePart[] {
  const parts = new Map<string, EditorComposePart>();

  function visit(node: JSONContent): void {
    const extension = registry.find((candidate) => candidate.canCapture(node));
    const block = extension?.toSendBlock(node, context);
    if (!extension || !block) {
      node.content?.forEach(visit);
      return;
    }
    if (!block.id.trim() || block.id !== node.attrs?.id) {
      throw new Error(`editor compose part does not have the id of its node: ${extension.id}`);
    }
    if (!parts.has(block.id)) parts.set(block.id, { node, block: snapshotOf(block), extension });
    else if (extension.duplicatePolicy !== 'dedupe') throw new Error(`duplicate editor compose part id: ${block.id}`);
  }

  document.content?.forEach(visit);
  return [...parts.values()];
}

/** The block may wait in the queue while its extension goes on changing the payload. */
function snapshotOf(block: PartBlock): PartBlock {
  return 'payload' in block ? { ...block, payload: structuredClone(block.payload) } : block;
}
