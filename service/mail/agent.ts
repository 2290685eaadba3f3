import { nameOf } from '../domain/users';
import type { Service } from '../service';
import { localPartOf } from './addresses';
import type { Mail } from './mails';
import { plainTextOf } from './mailText';

/** What the bot behind a mailbox writes back. It has read no more than who wrote and about what. */
export function agentAnswer(service: Service, botId: string, mail: Mail): string {
  const subject = mail.subject || 'your mail';
  return [
    `Hello ${localPartOf(mail.from)},`,
    `thank you for writing about “${subject}”. I have passed it on, and you will hear from us within a day.`,
    nameOf(service, botId),
  ].join('\n\n');
}

/** The one policy for what an agent sends by itself. */
export function needsReview(mail: Mail): boolean {
  return /invoice/i.test(`${mail.subject}\n${plainTextOf(mail)}`);
}
