/*
 * Builds plain mail records for tests: a message, an agent mailbox and a folder. The first two
 * take an id and a partial record that is spread last, so a given field replaces its default
 * outright.
 */
import type { AgentMailbox, Mailbox, MailMessage } from '../gateway/records';

/**
 * The defaults describe a mail that has been read: `unread` is false and `keywords` holds `\Seen`.
 * Nothing ties the two together, so a test for an unread mail has to override both. Arrays are
 * replaced, not merged: `{ keywords: [] }` leaves no keyword at all. The subject repeats the id,
 * which lets a test find a mail by its visible text.
 */
export function testMessage(id: string, fields: Partial<MailMessage> = {}): MailMessage {
  return {
    id,
    from: 'pat@example.test',
    to: ['support@agents.acme.test'],
    subject: id,
    preview: '',
    receivedAt: '2026-03-01T10:00:00Z',
    unread: false,
    keywords: ['\\Seen'],
    attachments: [],
    ...fields,
  };
}

/**
 * The id also becomes the part of the address before the @, and that is worked out before `fields`
 * is spread. Overriding `id` through `fields` therefore leaves the address with the first id.
 */
export function testAgentMailbox(id: string, fields: Partial<AgentMailbox> = {}): AgentMailbox {
  return {
    id,
    address: `${id}@agents.acme.test`,
    connectState: 'unconnected',
    outboundMode: 'manual_confirmation',
    ...fields,
  };
}

/**
 * The name serves as the id too, so `testFolder('inbox', 3)` gives id and name `inbox`, 3 unread
 * and a total of 100. The total stays at 100 whatever `unread` is.
 */
export function testFolder(name: string, unread = 0): Mailbox {
  return { id: name, name, total: 100, unread };
}
