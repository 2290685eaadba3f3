import { invalid } from '../domain/Refusal';
import type { Call } from '../http/api';
import type { Fields } from '../http/Fields';
import { choiceIn } from '../http/requestParts';
import { MAX_MAIL_BYTES, type NewAttachment } from './attachments';
import { getOwnMailbox, type Mailbox, type OutboundMode } from './mailboxes';
import type { Mail } from './mails';

const OUTBOUND_MODES: OutboundMode[] = ['manual_confirmation', 'automatic_send'];

/** The caller's mailbox that the header names, for calls about its mail. */
export function mailboxIn(call: Call): Mailbox {
  return getOwnMailbox(call.service, call, call.http.req.header('x-zuno-mailbox-id') ?? '');
}

export const outboundModeIn = (body: Fields) => choiceIn(body, 'outboundMode', OUTBOUND_MODES);

/** Without the name before it: "Mary Smith <mary@example.test>". A text with several is left whole, which is no address. */
export function addressesIn(body: Fields, name: 'to' | 'cc' | 'bcc' | 'forwardTargets'): string[] {
  const recipients = body.has(name) ? body.texts(name) : [];
  return recipients.map((text) => /^[^<>]*<([^<>\s]+)>$/.exec(text.trim())?.[1] ?? text.trim()).filter(Boolean);
}

export function headingsIn(body: Fields): Pick<Mail, 'to' | 'cc' | 'bcc' | 'subject'> {
  const [to, cc, bcc] = [addressesIn(body, 'to'), addressesIn(body, 'cc'), addressesIn(body, 'bcc')];
  return { to, cc, bcc, subject: body.optionalText('subject') ?? '' };
}

export function bodiesIn(body: Fields): Pick<Mail, 'text' | 'html'> {
  const read = (name: string) => body.optionalText(name, MAX_MAIL_BYTES) ?? '';
  return { text: read('text'), html: read('html') };
}

export function attachmentsIn(body: Fields): NewAttachment[] {
  if (!body.has('attachments')) return [];
  return body.items('attachments').map((item) => {
    const content = item.optionalText('content', MAX_MAIL_BYTES) ?? '';
    const bytes = Buffer.from(content, 'base64');
    // Anything else, such as a whole data address, would silently become other bytes.
    if (bytes.toString('base64') !== content) throw invalid('attachments');
    return { filename: item.text('filename'), contentType: item.text('contentType'), bytes };
  });
}
