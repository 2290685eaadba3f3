import { distinctAddresses, isSameAddress } from './addresses';
import type { Mailbox } from './mailboxes';
import type { Mail } from './mails';
import { plainTextOf } from './mailText';

const authorOf = ({ originalFrom, from }: Mail) => originalFrom ?? from;

export function replySubject(subject: string): string {
  return /^re:/i.test(subject) ? subject : `Re: ${subject}`;
}

/** Recipients, subject and thread of an answer. An answer to mail of one's own goes where that went. */
export function answerTo(mailbox: Mailbox, mail: Mail, toAll = false) {
  const peers = isSameAddress(authorOf(mail), mailbox.address) ? mail.to : [authorOf(mail)];
  const all = toAll ? distinctAddresses([...peers, ...mail.to], [mailbox.address]) : [];
  const to = all.length > 0 ? all : peers;
  const cc = toAll ? distinctAddresses(mail.cc, [mailbox.address, ...to]) : [];
  return { to, cc, bcc: [], subject: replySubject(mail.subject), threadId: mail.threadId };
}

/** The note above the mail that it passes on, as plain text. */
export function forwardedText(note: string, mail: Mail): string {
  const head = [
    '---------- Forwarded message ----------',
    `From: ${authorOf(mail)}`,
    `Date: ${new Date(mail.time).toUTCString()}`,
    `Subject: ${mail.subject}`,
    `To: ${mail.to.join(', ')}`,
  ];
  return `${note}\n\n${head.join('\n')}\n\n${plainTextOf(mail)}`;
}
