import type { MailMessage } from './gateway/records';

/** The id under which the gateway updates and sends a draft. */
export function resolveDraftId(message: MailMessage): string {
  return message.agentDraft?.draftId ?? message.policy?.draftId ?? message.id;
}

/** Only drafts that wait for the owner have a version to name. */
export function resolveDraftVersion({ agentDraft, policy }: MailMessage): number | undefined {
  return agentDraft?.draftVersion ?? policy?.draftVersion;
}

/** A mail opened from the drafts is one; elsewhere it is known by what an agent or a policy left in it. */
export function isDraftMessage({ agentDraft, policy }: MailMessage, folderRole?: string): boolean {
  return Boolean(agentDraft || policy) || folderRole === 'drafts';
}

/** All of a draft that somebody may have changed. Its time tells a file from another of the same name and size. */
export function draftContent(draft: MailMessage): string {
  const { to, cc, bcc, subject, bodyText, bodyHtml, attachments, receivedAt } = draft;
  const files = attachments.map(({ filename, size }) => [filename, size]);
  return JSON.stringify([to, cc, bcc, subject, bodyText, bodyHtml, files, receivedAt]);
}
