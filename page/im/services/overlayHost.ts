// What any feature may ask of the main window's overlays, through `ZERuv.shared.baseContext`.
import type { ReactNode } from 'react';
import type { Channel } from '@/imClient/records';

export interface AlertOptions {
  title?: string;
  content: string;
  okText?: string;
  okType?: 'danger';
  onOk?: () => void;
}

export interface GlobalModalOptions {
  body?: ReactNode;
  footer?: ReactNode;
  closable?: boolean;
  className?: string;
  width?: number | string;
  /** Names the dialog, which has no title of its own. */
  ariaLabel?: string;
  /** The dialog stays until `hideGlobalModal` is called. */
  onCancel?: () => void;
}

/** One possible target of a forward. */
export interface ForwardItem {
  channelID: string;
  channelType: number;
  displayName: string;
  /** Others by which it is found. */
  names?: readonly string[];
  isAI?: boolean;
  isThread?: boolean;
  isPinned?: boolean;
  isExternal?: boolean;
  hasThreads?: boolean;
  /** A thread's group. */
  parentChannelID?: string;
}

export type GrantRole = 'reader' | 'commenter' | 'writer';

export interface GrantOptions {
  canGrant?: boolean;
  /** Shown in place of the choice to a user who may not grant. */
  disabledReason?: string;
  defaultRole?: GrantRole;
  /** The document's space, whose bots are reviewed. */
  spaceId?: string;
}

export interface GrantResult {
  failed: number;
  failures?: unknown[];
  /** Grants that the service will never accept as they are. */
  rejected?: unknown[];
}

export interface DocForwardResult {
  sent: number;
  failed: number;
  grantFailures?: unknown[];
  grantRejections?: unknown[];
}

/** A document that the host itself forwards, after it has granted the recipients access if the user wants that. */
export interface DocForwardRequest extends GrantOptions {
  messageTitle: string;
  link: string;
  /** A document card goes out instead of a Markdown link. */
  shareAsCard?: boolean;
  docId?: string;
  kind?: string;
  ownerName?: string;
  updatedAt?: string;
  /** False once the document or page that started the forward is gone. */
  isActive?: () => boolean;
  grantAccess?: (uids: string[], role: GrantRole) => Promise<GrantResult>;
  /** Runs before every single send. */
  beforeSend?: () => unknown;
  /** The forward has ended early; no toast was shown. */
  onError?: (error: unknown) => void;
  onResult?: (result: DocForwardResult) => void;
}

export interface OverlayOperations {
  /** Opens a person's profile or a bot's details. A webhook has neither. */
  showUserInfo(uid: string, fromChannel?: Channel, vercode?: string): void;
  hideUserInfo(): void;
  showAlert(options: AlertOptions): void;
  /**
   * Opens the forward picker, and answers a function that cancels this opening. `onFinished` gets the targets in the
   * order of selection, unless a document is forwarded. It begins with the recent chats, or with all people.
   */
  showConversationSelect(
    onFinished?: (channels: Channel[]) => void,
    title?: string,
    forward?: DocForwardRequest,
    onCancel?: () => void,
    beginsWith?: 'recent' | 'direct',
  ): () => void;
  showGlobalModal(options: GlobalModalOptions): void;
  hideGlobalModal(): void;
  showJoinOrgInfo(orgId: string, inviterUid: string, code: string): void;
}

declare module '@/framework/registry/slots' {
  interface OverlayHost extends OverlayOperations {}
}
