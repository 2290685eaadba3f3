/*
 * Registers the routes through which a mailbox's owner reads, changes, writes and sends mail.
 * Handlers find the mailbox from the request's header and look a mail up within it, so an id that
 * belongs to another mailbox ends as not found. New mail, replies and forwards all meet in send(),
 * which checks, stores and dispatches in that order. Drafts are stored first, gain a version with
 * each rewrite, and leave through sendDraft().
 */
import { notFound } from '../domain/Refusal';
import type { Call, RouteSet } from '../http/api';
import { type Attachment, bytesOf, MAX_MAIL_BYTES, storeFiles } from './attachments';
import { getDraft, requireUnsent, sendDraft } from './drafts';
import { deliveryRecord, mailRecord, mailSummary } from './mailRecords';
import {
  addMail,
  changeKeywords,
  deleteMail,
  findMails,
  folderRecords,
  getMail,
  type Mail,
  moveMail,
  releaseFiles,
  rewriteMail,
  threadOf,
} from './mails';
import { toMime } from './mime';
import { dispatch, requireRecipients } from './postOffice';
import { answerTo, forwardedText } from './replies';
import { addressesIn, attachmentsIn, bodiesIn, headingsIn, mailboxIn } from './requests';

const USUAL_PAGE = 30;
const LONGEST_PAGE = 100;

const WITH_FILES = { maxBodyBytes: MAX_MAIL_BYTES };

/** The mail of the mailbox that "X-Zuno-Mailbox-ID" names. */
export function messageRoutes(api: RouteSet): void {
  // The counter rises when mail is added, rewritten, moved or settled, so a caller can compare two
  // values to learn whether to load again.
  api.get('state', (call) => ({ state: String(mailboxIn(call).changes) }));
  api.get('mailboxes', (call) => ({ mailboxes: folderRecords(call.service, mailboxIn(call)) }));

  api.get('messages', (call) => {
    const { service, query } = call;
    // A page is cut out of the full result: offset 30 with limit 30 gives the 31st to the 60th
    // mail, and a limit of 250 is lowered to 100.
    const [offset, limit] = [query.count('offset', 0), Math.min(query.count('limit', USUAL_PAGE), LONGEST_PAGE)];
    const found = findMails(service, mailboxIn(call), {
      folder: query.optionalText('mailbox'),
      search: query.optionalText('search'),
      unread: query.optionalFlag('unread') === 1,
    });
    // The total counts every match, not just this page, so that a caller can tell whether more
    // follow.
    return { messages: found.slice(offset, offset + limit).map(mailSummary), total: found.length };
  });

  api.get('threads/:id', (call) => {
    const id = call.param('id');
    return { id, messages: threadOf(call.service, mailboxIn(call), id).map(mailSummary) };
  });

  api.get('messages/:id', (call) => mailRecord(mailIn(call)));
  api.get('messages/:id/delivery', (call) => {
    const { deliveries } = mailIn(call);
    // Only dispatch() records deliveries, so received mail and drafts that were never sent have
    // none.
    if (!deliveries) throw notFound('entry');
    return deliveryRecord(deliveries);
  });
  api.get('messages/:id/raw', (call) => download(toMime(call.service, mailIn(call)), 'message/rfc822'));
  api.get('messages/:id/attachments/:partId', (call) => {
    // Part numbers start at 1, so "1" reads index 0. "0", a number past the end or a text that is
    // no number finds nothing and ends as not found.
    const attachment = mailIn(call).attachments[Number(call.param('partId')) - 1];
    if (!attachment) throw notFound('file');
    return download(bytesOf(call.service, attachment), 'application/octet-stream');
  });

  api.patch('messages/:id', (call) => {
    const keywords = (name: string) => (call.body.has(name) ? call.body.texts(name) : []);
    // A keyword named in both lists ends up set, since changeKeywords() removes first and adds
    // afterwards.
    changeKeywords(mailboxIn(call), mailIn(call), keywords('addKeywords'), keywords('removeKeywords'));
  });
  api.delete('messages/:id', (call) => deleteMail(call.service, mailboxIn(call), mailIn(call)));
  api.post('messages/:id/not-junk', (call) => {
    const [mailbox, mail] = [mailboxIn(call), mailIn(call)];
    // Mail outside the junk folder is left alone, so repeating the call doesn't list the sender
    // again.
    if (mail.folder !== 'Junk') return;
    // receive() consults this list, so later mail from the address reaches the inbox even if it
    // looks like junk. The mail moved here is not run through the rules or the agent.
    mailbox.trusted.push(mail.from);
    moveMail(mailbox, mail, 'Inbox');
  });

  sendingRoutes(api);
  draftRoutes(api);
}

function sendingRoutes(api: RouteSet): void {
  api.post('messages', (call) => send(call, { ...headingsIn(call.body), ...bodiesIn(call.body) }), WITH_FILES);
  for (const [path, toAll] of [
    ['reply', false],
    ['reply-all', true],
  ] as const) {
    const answer = (call: Call) => answerTo(mailboxIn(call), mailIn(call), toAll);
    // Recipients, subject and thread come from the mail being answered; the request supplies only
    // bodies and files.
    api.post(`messages/:id/${path}`, (call) => send(call, { ...answer(call), ...bodiesIn(call.body) }), WITH_FILES);
  }
  api.post(
    'messages/:id/forward',
    (call) => {
      const source = mailIn(call);
      const headings = { to: addressesIn(call.body, 'to'), cc: [], bcc: [], subject: `Fwd: ${source.subject}` };
      const text = forwardedText(bodiesIn(call.body).text, source);
      // The source's files are carried by reference and not stored again. releaseFiles() keeps
      // their content as long as any mail still uses it.
      return send(call, { ...headings, text }, source.attachments);
    },
    WITH_FILES,
  );
}

function draftRoutes(api: RouteSet): void {
  api.post(
    'drafts',
    (call) => {
      const { service, body } = call;
      const [mailbox, content] = [mailboxIn(call), { ...headingsIn(body), ...bodiesIn(body) }];
      const attachments = storeFiles(service, attachmentsIn(body));
      const draft = { version: 1 };
      const { id } = addMail(service, mailbox, { ...content, attachments, folder: 'Drafts', draft });
      return { id, draftVersion: draft.version };
    },
    WITH_FILES,
  );

  api.patch(
    'drafts/:id',
    (call) => {
      const { service, body } = call;
      const [mailbox, mail] = [mailboxIn(call), draftIn(call)];
      requireUnsent(mail);
      // The old list must be kept here, because rewriteMail() replaces it on the mail. Headings
      // and bodies that the request omits become empty, as the whole content is replaced.
      const [content, earlierFiles] = [{ ...headingsIn(body), ...bodiesIn(body) }, mail.attachments];
      const attachments = storeFiles(service, attachmentsIn(body));
      // The spread keeps heldFor: version 3 held for review becomes version 4, still held for
      // review.
      const draft = { ...mail.draft, version: mail.draft.version + 1 };
      rewriteMail(mailbox, mail, { ...content, attachments, draft, time: Date.now() });
      // Must follow the rewrite. Before it, the draft itself would still count as a user of the
      // old files and nothing would be released.
      releaseFiles(service, earlierFiles);
      return { id: mail.id, draftVersion: draft.version };
    },
    WITH_FILES,
  );

  api.post('drafts/:id/send', (call) => sendDraft(call.service, mailboxIn(call), draftIn(call)));
}

const mailIn = (call: Call) => getMail(call.service, mailboxIn(call), call.param('id'));

const draftIn = (call: Call) =>
  getDraft(call.service, mailboxIn(call), call.param('id'), call.body.optionalCount('draftVersion'));

/** Nothing is stored of a mail that can't go out. */
function send(
  call: Call,
  fields: Pick<Mail, 'to' | 'cc' | 'bcc' | 'subject' | 'text'> & Partial<Mail>,
  carried: Attachment[] = [],
) {
  const { service, body } = call;
  const mailbox = mailboxIn(call);
  const files = attachmentsIn(body);
  // Reading the files and checking the recipients can both throw, so they come before storeFiles()
  // and addMail().
  requireRecipients(fields);
  const attachments = [...carried, ...storeFiles(service, files)];
  const mail = addMail(service, mailbox, { ...fields, attachments, folder: 'Sent' });
  dispatch(service, mailbox, mail);
  return { id: mail.id };
}

/** A type that no browser runs: what is in it comes from strangers. */
function download(content: BodyInit, contentType: string): Response {
  // With nosniff a browser keeps to the given type and doesn't guess HTML from the bytes.
  return new Response(content, { headers: { 'content-type': contentType, 'x-content-type-options': 'nosniff' } });
}
