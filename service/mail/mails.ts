import { notFound } from '../domain/Refusal';
import type { Service } from '../service';
import { nextNumber, table } from '../store/table';
import type { Attachment } from './attachments';
import type { Mailbox } from './mailboxes';
import { plainTextOf, previewOf } from './mailText';

export const Keyword = { seen: '\\Seen', flagged: '\\Flagged' };

/** In the order in which they are listed. Starred is a view; each of the others holds mail of its own. */
const FOLDERS = ['Inbox', 'Starred', 'Drafts', 'Sent', 'Archive', 'Junk', 'Trash'] as const;

/** What of a mail reaches its recipients. */
export interface Letter {
  from: string;
  /** Who wrote what `from` has only passed on. */
  originalFrom?: string;
  to: string[];
  cc: string[];
  subject: string;
  text: string;
  html: string;
  attachments: Attachment[];
  /** The same in every mailbox that has a part in the exchange. */
  threadId: string;
  /** Sent by no person: an answer, or a copy that a rule has forwarded. */
  automatic?: 'answer' | 'forward';
}

export interface Draft {
  version: number;
  /** Why it waits for the owner: an agent wrote it under review, or a policy kept it from going out. */
  heldFor?: 'review' | 'policy';
}

export interface Delivery {
  address: string;
  status: 'sending' | 'delivered' | 'not_delivered';
  reasonCode?: string;
  technicalDetail?: string;
}

export interface Mail extends Letter {
  id: string;
  mailboxId: string;
  folder: Exclude<(typeof FOLDERS)[number], 'Starred'>;
  bcc: string[];
  /** When it arrived, was sent or was last saved, in milliseconds. */
  time: number;
  keywords: string[];
  preview: string;
  /** Stays after sending, so that the same version isn't sent again. */
  draft?: Draft;
  /** Of sent mail: how it fared with each recipient. */
  deliveries?: Delivery[];
}

export const mails = table<Mail>('mails');

/** Without further fields, an empty mail of the mailbox's own that starts a thread. */
export function addMail(
  service: Service,
  mailbox: Mailbox,
  fields: Pick<Mail, 'folder'> & Partial<Omit<Mail, 'id' | 'mailboxId' | 'preview'>>,
): Mail {
  const number = nextNumber(service, 'mail');
  const mail: Mail = {
    from: mailbox.address,
    to: [],
    cc: [],
    bcc: [],
    subject: '',
    text: '',
    html: '',
    attachments: [],
    threadId: `thread-${number}`,
    time: Date.now(),
    keywords: [Keyword.seen],
    preview: '',
    ...fields,
    id: `mail-${number}`,
    mailboxId: mailbox.id,
  };
  mail.preview = previewOf(mail);
  mails(service).set(mail.id, mail);
  mailbox.changes++;
  return mail;
}

export function getMail(service: Service, mailbox: Mailbox, id: string): Mail {
  const mail = mails(service).get(id);
  if (mail?.mailboxId !== mailbox.id) throw notFound('message');
  return mail;
}

/** The new content of a draft. */
export function rewriteMail(mailbox: Mailbox, mail: Mail, content: Partial<Mail>): void {
  Object.assign(mail, content);
  mail.preview = previewOf(mail);
  mailbox.changes++;
}

export function moveMail(mailbox: Mailbox, mail: Mail, folder: Mail['folder']): void {
  mail.folder = folder;
  mailbox.changes++;
}

export function changeKeywords(mailbox: Mailbox, mail: Mail, added: string[], removed: string[]): void {
  const kept = mail.keywords.filter((keyword) => !hasKeyword([...added, ...removed], keyword));
  mail.keywords = [...kept, ...new Set(added)];
  mailbox.changes++;
}

/** To the trash, and from there for good. */
export function deleteMail(service: Service, mailbox: Mailbox, mail: Mail): void {
  const isThrownAway = mail.folder === 'Trash';
  moveMail(mailbox, mail, 'Trash');
  if (!isThrownAway) return;
  mails(service).delete(mail.id);
  releaseFiles(service, mail.attachments);
}

/** Lets go of what no other mail shares. */
export function releaseFiles(service: Service, attachments: Attachment[]): void {
  if (attachments.length === 0) return;
  const used = new Set([...mails(service).values()].flatMap((mail) => mail.attachments.map(({ blobId }) => blobId)));
  for (const { blobId } of attachments) if (!used.has(blobId)) service.store.blobs.delete(blobId);
}

const mailsIn = (service: Service, mailbox: Mailbox) =>
  [...mails(service).values()].filter((mail) => mail.mailboxId === mailbox.id);

const hasKeyword = (keywords: string[], wanted: string) =>
  keywords.some((keyword) => keyword.toLowerCase() === wanted.toLowerCase());

export const isUnread = (mail: Mail) => !hasKeyword(mail.keywords, Keyword.seen);

function isInFolder(mail: Mail, folder: string): boolean {
  if (folder !== 'Starred') return mail.folder === folder;
  return hasKeyword(mail.keywords, Keyword.flagged) && mail.folder !== 'Trash' && mail.folder !== 'Junk';
}

/** Newest first. Without a folder, from all of them. */
export function findMails(
  service: Service,
  mailbox: Mailbox,
  { folder, search = '', unread = false }: { folder?: string; search?: string; unread?: boolean },
): Mail[] {
  const wanted = search.trim().toLowerCase();
  const matches = (mail: Mail) =>
    !wanted ||
    [mail.subject, ...addressesOf(mail), plainTextOf(mail)].some((text) => text.toLowerCase().includes(wanted));
  return mailsIn(service, mailbox)
    .filter((mail) => (!folder || isInFolder(mail, folder)) && (!unread || isUnread(mail)) && matches(mail))
    .reverse()
    .sort((a, b) => b.time - a.time);
}

const addressesOf = ({ from, originalFrom = '', to, cc, bcc }: Mail) => [from, originalFrom, ...to, ...cc, ...bcc];

/** Oldest first, without what was thrown away. */
export function threadOf(service: Service, mailbox: Mailbox, threadId: string): Mail[] {
  const thread = mailsIn(service, mailbox).filter((mail) => mail.threadId === threadId && mail.folder !== 'Trash');
  if (thread.length === 0) throw notFound('message');
  return thread.sort((a, b) => a.time - b.time);
}

export function folderRecords(service: Service, mailbox: Mailbox) {
  const all = mailsIn(service, mailbox);
  return FOLDERS.map((name) => {
    const held = all.filter((mail) => isInFolder(mail, name));
    const role = name.toLowerCase();
    return { id: role, name, role, total: held.length, unread: held.filter(isUnread).length };
  });
}
