/*
 * Writes a mail as MIME text with CRLF line ends. Bodies and files become base64 leaves, which
 * joined() nests: the texts as alternatives, and that group beside the files. A level with a
 * single part is dropped, so a plain mail without files has no multipart at all.
 */
import type { Service } from '../service';
import { bytesOf } from './attachments';
import type { Mail } from './mails';

/**
 * The longest line that MIME allows for base64, which holds 57 bytes.
 */
const LINE_LENGTH = 76;
/** What fits into one encoded word of a header, whatever script it is in. */
const CHARACTERS_IN_WORD = 10;

interface Part {
  headers: string[];
  body: string;
}

/** The mail as it would travel. Every text in a header is encoded, so none can begin a header of its own. */
export function toMime(service: Service, mail: Mail): string {
  const text = leaf('text/plain; charset=utf-8', Buffer.from(mail.text));
  const html = leaf('text/html; charset=utf-8', Buffer.from(mail.html));
  // An empty mail still gets a text part. HTML comes last because readers of alternatives prefer
  // the last one they can show.
  const texts = [...(mail.text || !mail.html ? [text] : []), ...(mail.html ? [html] : [])];
  const files = mail.attachments.map((attachment) => {
    // toWellFormed() replaces lone surrogates, on which encodeURIComponent() would throw. The four
    // signs it leaves alone are not allowed in this header form: "plan (1).pdf" becomes
    // "plan%20%281%29.pdf".
    const name = encodeURIComponent(attachment.filename.toWellFormed()).replace(/['()*]/g, (sign) => `%${hexOf(sign)}`);
    // Only type and subtype are kept, so "text/csv; header=present" becomes "text/csv" and no line
    // break can follow into the header.
    const type = /^[\w.+-]+\/[\w.+-]+/.exec(attachment.contentType)?.[0] ?? 'application/octet-stream';
    return leaf(type, bytesOf(service, attachment), `Content-Disposition: attachment; filename*=UTF-8''${name}`);
  });
  const { headers, body } = joined('mixed', [joined('alternative', texts), ...files]);
  return [...headersOf(mail), 'MIME-Version: 1.0', ...headers, '', body].join('\r\n');
}

function headersOf(mail: Mail): string[] {
  const { id, from, originalFrom, to, cc, bcc, subject, time, automatic } = mail;
  const headers = {
    From: originalFrom ?? from,
    Sender: originalFrom && from,
    To: to.join(', '),
    Cc: cc.join(', '),
    Bcc: bcc.join(', '),
    Subject: subject,
    Date: new Date(time).toUTCString().replace('GMT', '+0000'),
    'Message-ID': `<${id}@agents.acme.test>`,
    'Auto-Submitted': automatic && 'auto-replied',
  };
  // Empty values drop their header, such as Cc without copies or Sender on mail that wasn't passed
  // on.
  return Object.entries(headers).flatMap(([name, value]) => (value ? `${name}: ${headerText(value)}` : []));
}

function headerText(text: string): string {
  // Line breaks and other control characters fall outside this range and get encoded. A plain text
  // with "=?" is encoded too, or a reader might decode it.
  if (/^[ -~]*$/.test(text) && !text.includes('=?')) return text;
  // The u flag splits by code point, so no character is cut in half. Ten characters of four bytes
  // give 56 base64 characters, 68 with the frame, below the limit of 75.
  const words = text.match(new RegExp(`.{1,${CHARACTERS_IN_WORD}}`, 'gsu')) ?? [];
  return words.map((word) => `=?UTF-8?B?${Buffer.from(word).toString('base64')}?=`).join('\r\n ');
}

const hexOf = (sign: string) => sign.charCodeAt(0).toString(16).toUpperCase();

function leaf(type: string, bytes: Uint8Array, ...headers: string[]): Part {
  const lines =
    Buffer.from(bytes)
      .toString('base64')
      .match(new RegExp(`.{1,${LINE_LENGTH}}`, 'g')) ?? [];
  return {
    headers: [`Content-Type: ${type}`, 'Content-Transfer-Encoding: base64', ...headers],
    body: lines.join('\r\n'),
  };
}

/** A single part stands for itself. The boundary can't occur in one, since all are base64. */
function joined(kind: 'mixed' | 'alternative', parts: Part[]): Part {
  const [only] = parts;
  if (only && parts.length === 1) return only;
  // Base64 has no underscore, and the kind in the name keeps a nested group's boundary apart from
  // the outer one.
  const boundary = `=_${kind}`;
  const sections = parts.map(({ headers, body }) => [`--${boundary}`, ...headers, '', body].join('\r\n'));
  return {
    headers: [`Content-Type: multipart/${kind}; boundary="${boundary}"`],
    body: [...sections, `--${boundary}--`, ''].join('\r\n'),
  };
}
