import { notFound, Refusal } from '../domain/Refusal';
import type { Service } from '../service';
import type { Mailbox } from './mailboxes';
import { type Draft, getMail, type Mail } from './mails';
import { dispatch, requireRecipients } from './postOffice';

export type DraftMail = Mail & { draft: Draft };

/** Also one that was sent, for a client that didn't hear of it. */
export function getDraft(service: Service, mailbox: Mailbox, id: string, version: number | undefined): DraftMail {
  const mail = getMail(service, mailbox, id);
  if (!mail.draft) throw notFound('message');
  // What the owner wrote alone may go without a version; of an agent's text they approve what they have seen.
  const isCurrent = version === undefined ? !mail.draft.heldFor : version === mail.draft.version;
  if (isCurrent) return mail as DraftMail;
  const texts = ['草稿已更新，请刷新后再试', 'This draft has changed meanwhile. Refresh it and try again.'] as const;
  throw new Refusal(409, 'draft_version_conflict', ...texts);
}

export function requireUnsent({ deliveries }: DraftMail): void {
  if (deliveries) throw new Refusal(409, 'draft_already_sent', '草稿已发送', 'This draft was sent already.');
}

/** Once, however often it is asked for. */
export function sendDraft(service: Service, mailbox: Mailbox, mail: DraftMail): void {
  if (mail.deliveries) return;
  requireRecipients(mail);
  dispatch(service, mailbox, mail);
}
