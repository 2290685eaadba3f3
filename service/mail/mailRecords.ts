/*
 * Turns mails and their deliveries into plain records for answers. The full record is the summary
 * with bcc and the bodies added, so a field added to the summary shows up in both. Counts and
 * overall status of a delivery come from one helper, which the summary and the delivery record
 * share.
 */
import { type Delivery, isUnread, type Mail } from './mails';

const MAX_LISTED_ATTACHMENTS = 100;

const INVOICE_REASON = {
  code: 'mentions_invoice',
  title: 'The mail is about an invoice',
  description: 'Answers about money go out only after you have read them.',
};

/** Without its bodies, as lists have it. */
export function mailSummary(mail: Mail) {
  const { id, threadId, from, originalFrom, to, cc, subject, preview, keywords, attachments, deliveries } = mail;
  // Part ids are positions in the full list, counted from 1, so the cut has to keep the front.
  // With 101 attachments, 100 are listed and attachmentsTruncated is true; with 100 it stays
  // undefined.
  return {
    id,
    threadId,
    from,
    originalFrom,
    sentBy: originalFrom && from,
    to,
    cc,
    subject,
    preview,
    receivedAt: new Date(mail.time).toISOString(),
    unread: isUnread(mail),
    keywords,
    attachments: attachments
      .slice(0, MAX_LISTED_ATTACHMENTS)
      .map(({ filename, contentType, size }, index) => ({ partId: String(index + 1), filename, contentType, size })),
    attachmentsTruncated: attachments.length > MAX_LISTED_ATTACHMENTS || undefined,
    delivery: deliveries && summaryOf(deliveries),
    ...heldDraftFields(mail),
  };
}

export function mailRecord(mail: Mail) {
  const { bcc, text, html } = mail;
  return { ...mailSummary(mail), bcc, bodyText: text || undefined, bodyHtml: html || undefined };
}

export function deliveryRecord(deliveries: Delivery[]) {
  return { ...summaryOf(deliveries), recipients: deliveries };
}

function summaryOf(deliveries: Delivery[]) {
  const total = deliveries.length;
  const delivered = deliveries.filter(({ status }) => status === 'delivered').length;
  return { status: statusOf(deliveries, delivered), total, delivered };
}

function statusOf(deliveries: Delivery[], delivered: number): Delivery['status'] | 'partially_delivered' {
  // One recipient still in progress outweighs those already finished.
  if (deliveries.some(({ status }) => status === 'sending')) return 'sending';
  // Has to precede the comparison below, where an empty list would give 0 === 0 and pass as
  // delivered. Two delivered out of three gives partially_delivered.
  if (delivered === 0) return 'not_delivered';
  return delivered === deliveries.length ? 'delivered' : 'partially_delivered';
}

/** Says why a draft waits for its owner. One that the owner wrote waits for nobody. */
function heldDraftFields({ id, threadId, draft, deliveries }: Mail) {
  // Once a mail has deliveries it no longer counts as held, whatever its draft says.
  if (!draft?.heldFor || deliveries) return undefined;
  const fields = { draftId: id, draftVersion: draft.version };
  if (draft.heldFor === 'review') return { agentDraft: { ...fields, draftType: 'agent_reply_draft', threadId } };
  return { policy: { ...fields, source: 'inbound_auto_reply', reasons: [INVOICE_REASON] } };
}
