import { KeptInput } from '@/conversation/drafts/KeptInput';
import type { ComposerProps } from '../composing';
import type { MailComposerAttachment } from './attachments';
import type { ComposerTexts } from './composerRules';

/** They last no longer than the page, for they are too large to be stored. */
const keptFiles = new Map<string, readonly MailComposerAttachment[]>();

interface KeptMail {
  texts: ComposerTexts;
  /** What the texts were to replace. Somebody may have changed that meanwhile. */
  draft: { id: string; version?: number };
  storedTexts: ComposerTexts;
}

/** What was typed and attached, for the next composer of the same mail. */
export class KeptTexts extends KeptInput<KeptMail> {
  constructor({ mode, mailboxContextId, source }: ComposerProps) {
    super(['mail', mailboxContextId, mode, source?.id].join(':'));
  }

  get files(): readonly MailComposerAttachment[] | undefined {
    return this.read() && keptFiles.get(this.key);
  }

  /** The files are missing while they are still being read. */
  override keep(mail: KeptMail, files?: readonly MailComposerAttachment[]): void {
    if (files) keptFiles.set(this.key, files);
    super.keep(mail);
  }

  override forget(): void {
    keptFiles.delete(this.key);
    super.forget();
  }
}
