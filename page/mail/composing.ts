import type { MailMessage } from './gateway/records';

export type ComposerMode = 'new' | 'reply' | 'reply-all' | 'forward' | 'edit-draft';

/** What the records list gives to a composer. It stays the same for as long as that one is open. */
export interface ComposerProps {
  mode: ComposerMode;
  mailboxContextId: string;
  /** The sender. */
  mailboxAddress: string;
  /** The mail that is answered, forwarded or edited. */
  source?: MailMessage;
  onClose(): void;
}
