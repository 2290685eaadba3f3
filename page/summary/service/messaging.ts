import type { ForwardOutcome } from '@/im/services/forwardReport';
import type { SummaryConversationMember } from './members';
import type { SummaryTask, TaskStatus } from './records';

export interface SummaryForwardRequest {
  /** Markdown, asked for when the chats are chosen. */
  content(): string;
  /** Of the picker. */
  title: string;
  onComplete: (outcome: ForwardOutcome) => void;
  onError: (failure: unknown) => void;
  onCancel?: () => void;
  /** False once the page that asked shows something else. */
  isActive?: () => boolean;
}

/** All that the feature needs of the chat around it, so that a host can put something else in its place. */
export interface SummaryMessagingPort {
  getCurrentUser(): { uid: string; displayName: string };
  loadConversationMembers(channelId: string, channelType: number): Promise<SummaryConversationMember[]>;
  openConversation(channelId: string, channelType: number, messageSeq?: number, openChannelSearch?: boolean): void;
  /** Tells the groups of a finished summary, each at most once. */
  notifySummaryCompleted(
    previousStatus: TaskStatus | undefined,
    detail: SummaryTask,
    options?: { isActive?: () => boolean },
  ): Promise<void>;
  requestForward(request: SummaryForwardRequest): void;
  /** Tells when lists and counts are out of date. Answers how to stop listening. */
  subscribeInvalidation(listener: () => void): () => void;
}
