// What the composer, the sending below it and the view around it know of each other.
import type { JSONContent } from '@tiptap/core';
import type { Mention } from '@/imClient/contents';
import type { Message } from '@/imClient/records';

// What a compose consists of

export type AttachmentSource = 'upload' | 'paste';

export interface AttachmentFile {
  id: string;
  file: File;
}

/** Whoever holds one owns its preview address, and hands it on or revokes it. */
export interface Attachment extends AttachmentFile {
  previewUrl?: string;
}

/** A file in the strip above the editor. */
export interface ComposerTopAttachment extends Attachment {
  /** Set while a video is being compressed. */
  compressPercent?: number;
  compressedFromSize?: number;
}

/** A text as it is sent: each mention is a name, and the record says where. */
export interface OutgoingText {
  text: string;
  mention?: Mention;
}

export interface TextBlock extends OutgoingText {
  type: 'text';
  /** With mention markers, for putting the block back. */
  restoreText: string;
  /** For rich text, which is not read as Markdown: links are spelled out. */
  plain: OutgoingText;
}

export interface ExtensionBlock {
  type: `extension:${string}`;
  id: string;
  payload: unknown;
  acceptsSendTarget?: boolean;
}

/** The editor's content in the order in which it is sent. */
export type EditorContentBlock = TextBlock | (AttachmentFile & { type: 'file' }) | ExtensionBlock;

// One send

/** The values of the model's `currentHandlerType`. */
export const HandlerType = { none: 0, reply: 1, edit: 2 } as const;

/** The message that is replied to or edited. */
export interface ChatSendTarget {
  replyMessage: Message;
  handlerType: number;
}

export interface ChatSendRequest extends OutgoingText {
  topFiles: readonly AttachmentFile[];
  editorBlocks: readonly EditorContentBlock[];
  sendTarget?: ChatSendTarget;
}

export interface ChatSendProgress {
  setExpectedPartIds(partIds: readonly string[]): void;
  markPartsEnqueued(partIds: readonly string[]): void;
}

export type UnsentEditorBlock = { type: 'text'; text: string } | { type: 'attachment' | 'extension'; id: string };

export interface ChatSendOutcome {
  /** At least one part is on its way. */
  editorConsumed: boolean;
  consumedTopIds: string[];
  unsentEditorBlocks: UnsentEditorBlock[];
  /** The reply target rode on nothing that went out. */
  restoreSendTarget: boolean;
}

export type SubmitRejection = 'editor-not-ready' | 'message-too-long' | 'unsupported-content' | 'empty-compose';

export type ChatComposerSubmitResult =
  | { kind: 'rejected'; editorConsumed: false; reason: SubmitRejection }
  | { kind: 'attempted'; editorConsumed: boolean; attemptId: string; outcome: ChatSendOutcome };

/** What could not be sent, on its way back into an editor of its channel. */
export interface ComposeRecoveryRecord {
  channelKey: string;
  attemptId: string;
  /** The editor's top-level blocks. */
  blocks: JSONContent[];
  /** Their text, as a draft has it. */
  draftText: string;
  inlineAttachments: Attachment[];
  topAttachments: ComposerTopAttachment[];
  sendTarget?: ChatSendTarget;
  expanded: boolean;
}

// Drafts

export interface PendingDraft {
  attemptId: string;
  draftText: string;
}

/** The view keeps the draft. The composer tells it of everything that bears on it, also after its own unmount. */
export interface ChatComposerHost {
  /** The editor's content has changed. */
  onEdit(): void;
  /** A send has ended, and all that it didn't take along lies in this editor or in the recovery store. */
  onSendSettled(isSent: boolean): void;
  /** Content from the recovery store is back in the editor. */
  onRecovered(): void;
}

/** Where it stands, and all that the field held then. */
export interface AddedMention {
  from: number;
  to: number;
  document: string;
}

/** One object for the composer's whole life. What only reads still answers after the unmount. */
export interface ChatComposerContext {
  /** False after the unmount. */
  readonly isLive: boolean;
  insertText(text: string): void;
  /** At the end of the document: a text, or inline nodes. */
  insertContent(content: string | readonly JSONContent[]): void;
  /** Replaces the whole content. */
  restoreDraft(text: string): void;
  addMention(uid: string, label: string): AddedMention | undefined;
  /** Also in the chat's next composer, but not once somebody has written on. */
  takeBackMention(mention: AddedMention): void;
  /** Unchecked; files that the user chose go through `addPendingAttachments`. */
  addAttachment(files: readonly File[], source?: AttachmentSource): Promise<void>;
  getAttachmentFiles(): File[];
  /** Those of attempts with parts that have not reached the IM client. */
  sendingFiles(): File[];
  /** The draft text, with mention markers. */
  text(): string;
  focus(): void;
  /** Gives the messages their room back. */
  collapse(): void;
  send(): Promise<ChatComposerSubmitResult>;
  clear(): void;
  /** Attempts with parts that have not reached the IM client, oldest first. */
  pendingPreEnqueueDrafts(): PendingDraft[];
  pendingPreEnqueueCount(): number;
}
