import type { ReactNode } from 'react';
import type { WebhookIssuePreviewParam } from '@/framework/registry/slots';
import type { Channel } from '@/imClient/records';
import type { ConversationHandle } from './ConversationHandle';

export interface SelectionState {
  editOn: boolean;
  checkedCount: number;
}

/** Something that a host wants written in the composer, once for each id. */
export interface InitialCompose {
  requestId: string;
  /** With mention markers, like a draft. */
  text: string;
  files?: File[];
  autoSend?: boolean;
}

export type InitialComposeState = 'prepared' | 'sent' | 'failed';

export interface ConversationProps {
  /** Fixed for the life of the view, like the two after it: another channel takes another view. */
  channel: Channel;
  /** The message to open at; without one, where the user left off. */
  initLocateMessageSeq?: number;
  /** The view stands beside the main conversation, and leaves to it the role of the open one. */
  isAuxiliary?: boolean;
  /** Stands above the composer. */
  inputNotice?: ReactNode;
  /** The file message whose preview the host shows. */
  activePreviewMessageId?: string;
  initialCompose?: InitialCompose;
  onInitialComposeStateChange?(requestId: string, state: InitialComposeState, reason?: string): void;
  /** Called when the view has mounted. */
  onContext?(view: ConversationHandle): void;
  onSelectionStateChange?(state: SelectionState): void;
  onOpenThreadPanel?(threadChannelId: string, threadName: string): void;
  onOpenWebhookPreview?(target: WebhookIssuePreviewParam): void;
  /** Something has been sent: what the composer held, a sticker, or a failed message once more. */
  onMessageSent?(): void;
}
