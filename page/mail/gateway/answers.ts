// What the gateway answers is checked before the page relies on it. The texts of these errors are never shown.
import { nameOf } from '@/imClient/contents';
import { isJsonObject } from '@/imClient/frames';
import type {
  AgentMailbox,
  AgentMailboxRegistrationView,
  AuthorizationApproval,
  DraftUpdateAnswer,
  MailMessage,
  MailMessagePage,
  OutboundMode,
} from './records';

/**
 * A state outside this list makes `requireAgentMailbox` refuse the whole answer.
 */
const CONNECT_STATES = ['unconnected', 'connected', 'suspended'];

interface OutboundModeSource {
  outboundMode?: unknown;
  autoReplyEnabled?: unknown;
}

/** An older gateway only tells whether the agent replies by itself. */
export function resolveOutboundMode({ outboundMode, autoReplyEnabled }: OutboundModeSource): OutboundMode {
  // A known mode wins over the older flag, so `automatic_send` stays even with `autoReplyEnabled:
  // false`. An unknown mode counts as none, and then only an exact `true` lets the agent send by
  // itself.
  if (isOutboundMode(outboundMode)) return outboundMode;
  return autoReplyEnabled === true ? 'automatic_send' : 'manual_confirmation';
}

export function normalizeAgentMailbox<Mailbox extends OutboundModeSource>(
  mailbox: Mailbox,
): Mailbox & { outboundMode: OutboundMode } {
  // The resolved mode must follow the spread, or the raw one would replace it. The mailbox passed
  // in stays unchanged.
  return { ...mailbox, outboundMode: resolveOutboundMode(mailbox) };
}

export function requireMailState(answer: unknown): string {
  // For an answer that is no object this is `false`, which `isFilledText` refuses just like a
  // blank or numeric state.
  const state = isJsonObject(answer) && answer.state;
  if (!isFilledText(state)) throw new Error('Invalid mail state response');
  return state;
}

export function requireAgentMailbox(answer: unknown): AgentMailbox {
  // `String` turns a missing state into "undefined", which isn't in the list, so it is refused
  // without a check of its own.
  const isValid =
    isJsonObject(answer) &&
    typeof answer.id === 'string' &&
    typeof answer.address === 'string' &&
    CONNECT_STATES.includes(String(answer.connectState));
  if (!isValid) throw new Error('Invalid Agent mailbox response');
  return normalizeAgentMailbox(answer as unknown as AgentMailbox);
}

export function requireRegistrationView(answer: unknown): AgentMailboxRegistrationView {
  const { mailboxes: listed, registeredCount, maxMailboxes, addressDomain } = isJsonObject(answer) ? answer : {};
  // The limit is the one field without a substitute. An answer that is no object fails here too,
  // because it was read as an empty one.
  if (!isPositiveInteger(maxMailboxes)) throw new Error('Invalid Agent mailbox registration response');
  const mailboxes = ((listed ?? []) as AgentMailbox[]).map(normalizeAgentMailbox);
  // With one mailbox at `agents.acme.test`, a count of 3.5 becomes 1 and a blank domain becomes
  // `agents.acme.test`. Without mailboxes the domain is empty.
  return {
    mailboxes,
    registeredCount: Number.isInteger(registeredCount) ? (registeredCount as number) : mailboxes.length,
    maxMailboxes,
    addressDomain: isFilledText(addressDomain) ? addressDomain.trim() : (mailboxes[0]?.address.split('@').at(-1) ?? ''),
  };
}

/** A list without entries may come as null, or not at all. What a stranger wrote to be shown in one line has an end. */
export function normalizeMailMessage(message: MailMessage): MailMessage {
  const { from, originalFrom, sentBy, to, cc, bcc, subject, preview, keywords, attachments } = message;
  // The cleaned fields come after the spread, so they replace the raw ones. Bodies and other
  // fields pass through as they came.
  return {
    ...message,
    ...{ from: nameOf(from), originalFrom: nameOf(originalFrom), sentBy: nameOf(sentBy) },
    ...{ subject: nameOf(subject), preview: nameOf(preview) },
    ...{ to: (to ?? []).map(nameOf), cc: (cc ?? []).map(nameOf), bcc: (bcc ?? []).map(nameOf) },
    keywords: keywords ?? [],
    attachments: (attachments ?? []).map((file) => ({ ...file, filename: nameOf(file.filename) })),
  };
}

export function normalizeMessagePage(answer: unknown): MailMessagePage {
  // Unlike the `require…` functions this one refuses no such answer: one that is no object gives
  // an empty page with a total of 0.
  const { messages, total } = isJsonObject(answer) ? answer : {};
  return { messages: ((messages ?? []) as MailMessage[]).map(normalizeMailMessage), total: Number(total ?? 0) };
}

export function requireDraftUpdateResponse(answer: unknown): DraftUpdateAnswer {
  // The version must be a number already: "2", 0 and 1.5 are all refused.
  const isValid = isJsonObject(answer) && isFilledText(answer.id) && isPositiveInteger(answer.draftVersion);
  if (!isValid) throw new Error('Invalid Draft update response');
  return answer as unknown as DraftUpdateAnswer;
}

export function requireAuthorizationApproval(answer: unknown): AuthorizationApproval {
  const { approved, mailboxId, outboundMode } = isJsonObject(answer) ? answer : {};
  if (typeof approved !== 'boolean' || typeof mailboxId !== 'string' || !isOutboundMode(outboundMode)) {
    throw new Error('Invalid Agent authorization response');
  }
  // Built from the three checked fields alone, so nothing else in the answer gets through.
  return { approved, mailboxId, outboundMode };
}

const isOutboundMode = (value: unknown): value is OutboundMode =>
  value === 'manual_confirmation' || value === 'automatic_send';

const isFilledText = (value: unknown): value is string => typeof value === 'string' && value.trim() !== '';

/**
 * `Number.isInteger` converts nothing, so "5" is refused, as are 2.5, `NaN` and `Infinity`.
 */
const isPositiveInteger = (value: unknown): value is number => Number.isInteger(value) && (value as number) > 0;
