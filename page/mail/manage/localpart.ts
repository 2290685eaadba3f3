// The part of an agent mailbox's address that its owner chooses. The service checks it too.

const agentMailboxLocalpartMinLength = 5;
export const agentMailboxLocalpartMaxLength = 64;

const agentMailboxLocalpartPattern = /^[a-z0-9](?:[a-z0-9._-]{0,62}[a-z0-9])?$/;

const reservedAgentMailboxLocalparts = [
  ...['abuse', 'admin', 'administrator', 'hostmaster', 'mailer-daemon'],
  ...['noc', 'postmaster', 'root', 'security', 'webmaster'],
];

export function isValidAgentMailboxLocalpart(text: string): boolean {
  const localpart = text.trim().toLowerCase();
  return (
    localpart.length >= agentMailboxLocalpartMinLength &&
    agentMailboxLocalpartPattern.test(localpart) &&
    !localpart.includes('..') &&
    !reservedAgentMailboxLocalparts.includes(localpart)
  );
}

/** What to tell the user about the name typed so far. */
export function localpartProblem(text: string) {
  const { length } = text.trim();
  if (length === 0 || isValidAgentMailboxLocalpart(text)) return undefined;
  return length < agentMailboxLocalpartMinLength
    ? 'mail.addresses.localpartTooShort'
    : 'mail.addresses.localpartInvalid';
}
