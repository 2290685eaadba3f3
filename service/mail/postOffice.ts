/*
 * Carries mail between the mailboxes of this service and plays the part of the servers outside it.
 * dispatch() hands a copy to each local recipient through receive(), which files it and may
 * forward or answer it, and so may lead back into dispatch(). Other recipients stay "sending" in
 * underWay until settleDeliveries() is called after the transit time. The `automatic` mark on
 * letters ends what would otherwise be endless rounds of forwards and answers.
 */
import { silencedBots } from '../bots/engine';
import { Refusal } from '../domain/Refusal';
import type { Service } from '../service';
import { table } from '../store/table';
import { distinctAddresses, isSameAddress, localPartOf, requireAddresses } from './addresses';
import { agentAnswer, needsReview } from './agent';
import { findMailbox, type Mailbox, mailboxes } from './mailboxes';
import { forwardTargetsOf } from './mailRules';
import { addMail, type Delivery, type Letter, type Mail, mails } from './mails';
import { answerTo, replySubject } from './replies';

/**
 * The least time before an outside delivery is decided; the actual moment depends on the next call
 * of settleDeliveries().
 */
const TRANSIT_MS = 1000;

/** When sent mail reaches the servers of other recipients, by its id. */
const underWay = table<number>('mailUnderWay');

type Headings = Pick<Mail, 'to' | 'cc' | 'bcc'>;

/**
 * Blind copies count as well, so a mail with nothing but a bcc may go out.
 */
const recipientsOf = ({ to, cc, bcc }: Headings) => distinctAddresses([...to, ...cc, ...bcc]);

export function requireRecipients(headings: Headings): void {
  const recipients = recipientsOf(headings);
  if (recipients.length === 0) {
    throw new Refusal(400, 'err.server.mail.no_recipient', '请至少添加一位收件人', 'Add at least one recipient.');
  }
  requireAddresses(recipients);
}

/** Sends a mail that lies in the mailbox. To a mailbox of this service it comes at once. */
export function dispatch(service: Service, mailbox: Mailbox, mail: Mail): void {
  const deliveries: Delivery[] = recipientsOf(mail).map((address) => ({ address, status: 'sending' }));
  // Set before any recipient is served, because receive() can bring an answer back into this same
  // mailbox during the loop. The mail holds the very objects whose status changes below.
  Object.assign(mail, { folder: 'Sent', time: Date.now(), deliveries });
  mailbox.changes++;
  for (const delivery of deliveries) {
    const recipient = findMailbox(service, delivery.address);
    if (!recipient) continue;
    delivery.status = 'delivered';
    receive(service, recipient, letterOf(mail));
  }
  // Mail whose recipients are all local is finished here and never enters the table.
  if (deliveries.some(({ status }) => status === 'sending')) underWay(service).set(mail.id, Date.now() + TRANSIT_MS);
}

/** Neither the blind copies nor the sender's own marks travel. */
function letterOf({ from, to, cc, subject, text, html, attachments, threadId, automatic }: Mail): Letter {
  return { from, to, cc, subject, text, html, attachments, threadId, automatic };
}

/** Files a letter, and lets the mailbox's rules and its agent see to it. */
export function receive(service: Service, mailbox: Mailbox, letter: Partial<Letter>, looksLikeJunk = false): Mail {
  const isJunk = looksLikeJunk && !mailbox.trusted.some((sender) => isSameAddress(sender, letter.from ?? ''));
  // Without keywords the mail counts as unread; addMail() would otherwise mark it as seen.
  const mail = addMail(service, mailbox, { ...letter, folder: isJunk ? 'Junk' : 'Inbox', keywords: [] });
  // Junk is filed and nothing more: neither forwarded nor answered.
  if (isJunk) return mail;
  // A forwarded copy is not forwarded again, so two mailboxes whose rules name each other don't
  // loop. Automatic answers do still follow the rules.
  if (mail.automatic !== 'forward') forwardByRules(service, mailbox, mail);
  // An agent stays silent on automatic mail, which keeps two agents from answering each other
  // forever, and on mail from its own address.
  if (!mail.automatic && !isSameAddress(mail.from, mailbox.address)) answerAsAgent(service, mailbox, mail);
  return mail;
}

function forwardByRules(service: Service, mailbox: Mailbox, mail: Mail): void {
  for (const target of forwardTargetsOf(service, mailbox, mail)) {
    const recipient = findMailbox(service, target);
    if (!recipient) continue;
    // The forwarding mailbox becomes the sender and the author moves to originalFrom, where
    // answerTo() finds whom a reply should reach.
    const passedOn = { from: mailbox.address, originalFrom: mail.originalFrom ?? mail.from, to: [target], cc: [] };
    receive(service, recipient, { ...letterOf(mail), ...passedOn, automatic: 'forward' });
  }
}

function answerAsAgent(service: Service, mailbox: Mailbox, mail: Mail): void {
  const { botId, outboundMode } = mailbox;
  if (!botId || silencedBots(service).has(botId)) return;
  const text = agentAnswer(service, botId, mail);
  const answer = { ...answerTo(mailbox, mail), text };
  if (outboundMode === 'manual_confirmation' || needsReview(mail)) {
    // If both reasons hold, the mailbox's mode wins and the draft is held for review.
    const heldFor = outboundMode === 'manual_confirmation' ? 'review' : 'policy';
    addMail(service, mailbox, { ...answer, folder: 'Drafts', draft: { version: 1, heldFor } });
  } else {
    // The mail is stored first, since settling later looks it up by its id. The mark tells the
    // recipient's agent not to reply.
    dispatch(service, mailbox, addMail(service, mailbox, { ...answer, folder: 'Sent', automatic: 'answer' }));
  }
}

/** Decides the fate of the mail whose time under way is over. Returns whether there was any. */
export function settleDeliveries(service: Service): boolean {
  const due = [...underWay(service)].filter(([, time]) => time <= Date.now());
  for (const [id] of due) {
    // Removed before it is settled, so each mail is decided once. Mail deleted for good in the
    // meantime is skipped, yet still counts in the returned value.
    underWay(service).delete(id);
    const mail = mails(service).get(id);
    const mailbox = mail && mailboxes(service).get(mail.mailboxId);
    if (mailbox) settle(service, mailbox, mail);
  }
  return due.length > 0;
}

function settle(service: Service, mailbox: Mailbox, mail: Mail): void {
  // Local recipients were marked as delivered by dispatch() and are left out here.
  const waiting = (mail.deliveries ?? []).filter(({ status }) => status === 'sending');
  for (const delivery of waiting) {
    const recipient = localPartOf(delivery.address).toLowerCase();
    // The part before the @ picks the outcome. "slow" stays "sending" for good, as the mail has
    // already left the table; "reject" fails; all others are delivered, and "echo" also writes
    // back.
    if (recipient === 'slow') continue;
    Object.assign(delivery, recipient === 'reject' ? rejectionOf(delivery.address) : { status: 'delivered' });
    if (recipient === 'echo' && !mail.automatic) receive(service, mailbox, echoOf(mail, delivery.address));
  }
  mailbox.changes++;
}

function rejectionOf(address: string): Partial<Delivery> {
  const technicalDetail = `550 5.1.1 <${address}>: Recipient address rejected: User unknown`;
  return { status: 'not_delivered', reasonCode: 'recipient_server_rejected', technicalDetail };
}

/**
 * The text returns to its sender in the same thread, with "Hello" as subject turned into "Re:
 * Hello". Marked as an answer, it gets no reply from the agent.
 */
function echoOf(mail: Mail, address: string): Letter {
  const answer = { ...letterOf(mail), from: address, to: [mail.from], cc: [] };
  return { ...answer, subject: replySubject(mail.subject), automatic: 'answer' };
}
