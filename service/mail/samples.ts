/*
 * Fills two sample mailboxes in Acme with received, sent, drafted and set-aside mail, and with
 * rules that forward from one to the other. addSampleMail creates the mailboxes first, since the
 * later steps write into them or need their addresses. Filing the letters yields a map from each
 * letter to its stored mail, which the drafts need because an answer is built from the stored mail
 * and not from the letter. Times are counted back from the clock, so the samples have the same age
 * whenever they are made.
 */
import { CHECKLIST, type Attachment as SampleFile } from '../sample/attachments';
import { SAMPLE_BOT, SAMPLE_SPACES } from '../sample/sampleIds';
import type { Service } from '../service';
import { agentAnswer } from './agent';
import { storeFiles } from './attachments';
import { createMailbox, type Mailbox } from './mailboxes';
import { createRule } from './mailRules';
import { addMail, type Delivery, Keyword, type Mail } from './mails';
import { answerTo, replySubject } from './replies';
import { DARK_THEME, INVOICE, LETTERS, type SampleLetter, THREAD, THREAD_SUBJECT } from './sampleLetters';

const HOUR_MS = 3_600_000;
const HOURS_BETWEEN_ANSWERS = 6;
/**
 * The thread's times are counted back from this age. The last message lies one step beyond it, at
 * 50 + 6 = 56 hours, and in a thread of three the first would lie at 50 + 3 * 6 = 68.
 */
const HOURS_SINCE_THREAD = 50;

const hoursAgo = (hours: number) => Date.now() - hours * HOUR_MS;

/** Ann's two mailboxes in Acme: one full of mail, one empty. */
export function addSampleMail(service: Service): void {
  const ann = { uid: 'ann', spaceId: SAMPLE_SPACES.acme };
  const support = createMailbox(service, ann, 'support', false);
  const alerts = createMailbox(service, ann, 'alerts');
  support.botId = SAMPLE_BOT;

  // The keys are the letter objects themselves, so addDrafts finds a mail only through the same
  // object that stands in LETTERS; a copy with equal fields would miss.
  const letters = new Map(LETTERS.map((letter) => [letter, file(service, support, letter)]));
  addThread(service, support);
  addSent(service, support);
  addDrafts(service, support, letters);
  addPutAside(service, support);
  addRules(service, support, alerts);
}

/**
 * Cuts the parameters off a content type, so that "text/plain; charset=utf-8" is stored as
 * "text/plain". A sample gives its bytes through a function, which is called here.
 */
const filesOf = (service: Service, files: SampleFile[] = []) =>
  storeFiles(
    service,
    files.map(({ name, contentType, bytes }) => ({
      filename: name,
      contentType: contentType.replace(/;.*/, ''),
      bytes: bytes(),
    })),
  );

/**
 * A letter that leaves out isUnread counts as read and gets the seen keyword. One that is both
 * unread and starred gets the flagged keyword alone.
 */
function file(service: Service, mailbox: Mailbox, letter: SampleLetter, folder: Mail['folder'] = 'Inbox'): Mail {
  const { from, subject, text = '', html = '', isUnread, isStarred } = letter;
  return addMail(service, mailbox, {
    ...{ folder, from, subject, text, html },
    to: [mailbox.address],
    attachments: filesOf(service, letter.attachments),
    time: hoursAgo(letter.hoursAgo),
    keywords: [...(isUnread ? [] : [Keyword.seen]), ...(isStarred ? [Keyword.flagged] : [])],
  });
}

function addThread(service: Service, mailbox: Mailbox): void {
  const addresses = ['pat@example.test', 'rosa@example.test', 'emil@example.test', mailbox.address];
  for (const [index, [name, text]] of THREAD.entries()) {
    // THREAD names a sender by the part before the @. Having the @ in the prefix keeps a short
    // name from matching a longer one: "pat" finds pat@ but would not find patrick@.
    const from = addresses.find((address) => address.startsWith(`${name}@`)) ?? '';
    const to = addresses.filter((address) => address !== from);
    const isOwn = from === mailbox.address;
    // The shared threadId holds the conversation together. Messages from the mailbox itself go to
    // Sent with a delivery for each recipient, while those of the others have come in and carry no
    // deliveries.
    addMail(service, mailbox, {
      ...{ from, to, text, threadId: 'thread-hut-weekend' },
      folder: isOwn ? 'Sent' : 'Inbox',
      subject: index === 0 ? THREAD_SUBJECT : replySubject(THREAD_SUBJECT),
      time: hoursAgo(HOURS_SINCE_THREAD + (THREAD.length - index) * HOURS_BETWEEN_ANSWERS),
      deliveries: isOwn ? to.map((address) => ({ address, status: 'delivered' })) : undefined,
    });
  }
}

/** One for each way in which a delivery can stand, with the thread's, which arrived. */
function addSent(service: Service, mailbox: Mailbox): void {
  function add(hours: number, subject: string, text: string, deliveries: Delivery[]): void {
    // Recipients are read from the deliveries, so that the two lists cannot disagree.
    const to = deliveries.map(({ address }) => address);
    addMail(service, mailbox, { folder: 'Sent', to, subject, text, deliveries, time: hoursAgo(hours) });
  }
  const undelivered = { status: 'not_delivered', technicalDetail: '421 4.4.1 Connection timed out' } as const;
  add(1, 'Your question about group tickets', 'We have sent the list on, and tell you as soon as we hear back.', [
    { address: 'slow@example.test', status: 'sending' },
  ]);
  add(26, 'The new snow line', 'From this week the mill path is marked as the winter way.', [
    { address: 'rosa@example.test', status: 'delivered' },
    { address: 'reject@example.test', ...undelivered, reasonCode: 'recipient_server_rejected' },
  ]);
  add(70, 'Welcome to the beta', 'Thank you for trying Trail before everybody else.', [
    { address: 'old-account@example.test', status: 'not_delivered', reasonCode: 'recipient_suppressed' },
    { address: 'full@example.test', ...undelivered, reasonCode: 'delivery_timed_out' },
  ]);
}

function addDrafts(service: Service, mailbox: Mailbox, letters: Map<SampleLetter, Mail>): void {
  addMail(service, mailbox, {
    ...{ folder: 'Drafts', to: ['press@example.test'], subject: 'Trail 2.0: what is new', draft: { version: 1 } },
    text: 'Hello,\n\nhere is our list for the launch. The pictures follow on Monday.',
    attachments: filesOf(service, [CHECKLIST]),
    time: hoursAgo(3),
  });
  for (const [letter, heldFor] of [
    [DARK_THEME, 'review'],
    [INVOICE, 'policy'],
  ] as const) {
    // A letter that was not filed gets no draft, and the rest of the samples are still made.
    const source = letters.get(letter);
    if (!source) continue;
    const answer = { ...answerTo(mailbox, source), text: agentAnswer(service, SAMPLE_BOT, source) };
    // The folder comes after the spread, so it wins over one that the answer might bring. The
    // draft is dated an hour after its letter: a letter from five hours ago gets a draft from four
    // hours ago.
    addMail(service, mailbox, {
      ...answer,
      folder: 'Drafts',
      draft: { version: 1, heldFor },
      time: source.time + HOUR_MS,
    });
  }
}

function addPutAside(service: Service, mailbox: Mailbox): void {
  const prize = { subject: 'You have won a mountain', text: 'Send us your address to collect it. Hurry, it is heavy!' };
  file(service, mailbox, { ...prize, hoursAgo: 9, from: 'prizes@luckypeak.test', isUnread: true }, 'Junk');
  const review = { subject: 'Your review of the beta', text: 'It goes online on the 3rd.', from: 'press@example.test' };
  // With no isUnread this letter is stored as read, unlike the prize above, and 900 hours put it
  // 37.5 days back.
  file(service, mailbox, { ...review, hoursAgo: 900 }, 'Archive');
}

/** The second one is as rules were before they had conditions. */
function addRules(service: Service, support: Mailbox, alerts: Mailbox): void {
  const forwardTargets = [alerts.address];
  createRule(service, support, {
    name: 'Outages',
    priority: 10,
    matchMode: 'any',
    conditions: [
      { field: 'subject', operator: 'contains', value: 'outage' },
      { field: 'body', operator: 'contains', value: 'cannot sign in' },
    ],
    forwardTargets,
  });
  createRule(service, support, { name: 'Avalanche warnings', matchFrom: 'warnings@avalanche.test', forwardTargets });
}
