import type { AnyExtension } from '@tiptap/core';
import type { ChatSendOperationHandler } from '../sending/chatTransport';
import { attachmentPart, type EditorComposePartExtension } from './parts/composeParts';
import { defaultPendingRenderer, type PendingComposeRenderer } from './parts/PendingCompose';
import { PriorityRegistry } from './parts/priorityRegistry';

/** Where a further kind of content joins the composer: its node, its capture, its sending, its look while it waits. */
export interface ChatComposerExtensions {
  editorExtensions: AnyExtension[];
  composeParts: PriorityRegistry<EditorComposePartExtension>;
  operations: PriorityRegistry<ChatSendOperationHandler>;
  pendingRenderers: PriorityRegistry<PendingComposeRenderer>;
}

export function createDefaultChatComposerExtensions(): ChatComposerExtensions {
  return {
    editorExtensions: [],
    composeParts: new PriorityRegistry([attachmentPart]),
    operations: new PriorityRegistry(),
    pendingRenderers: new PriorityRegistry([defaultPendingRenderer]),
  };
}
