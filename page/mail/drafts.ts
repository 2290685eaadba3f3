import type { MailMessage } from './gateway/records';

/** A draft as the gateway has it. */
export interface StoredDraft {
  /** Under which it is updated and sent. */
  id: string;
  /** Only of those that wait for the owner. */
  version?: number;
  /** All that somebody may have changed. */
  content?: string;
}

export function storedDraft(message: MailMessage): StoredDraft {
  const { agentDraft, policy, to, cc, bcc, subject, bodyText, bodyHtml, attachments, receivedAt } = message;
  const files = attachments.map(({ filename, size }) => [filename, size]);
  return {
    id: agentDraft?.draftId ?? policy?.draftId ?? message.id,
    version: agentDraft?.draftVersion ?? policy?.draftVersion,
    // The time tells a file from another of the same name and size. The pictures of a formatted body may take megabytes.
    content: JSON.stringify([to, cc, bcc, subject, bodyText, bodyHtml?.length, files, receivedAt]),
  };
}

/**
 * A mail opened from the drafts is one until it goes out; elsewhere it is known by what an agent or a policy left in it.
 */
export function isDraftMessage({ agentDraft, policy, delivery }: MailMessage, folderRole?: string): boolean {
  return Boolean(agentDraft || policy) || (folderRole === 'drafts' && !delivery);
}
