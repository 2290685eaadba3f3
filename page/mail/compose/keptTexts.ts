// What was typed outlives a reload, a session that expires and a mailbox that is switched off, as it does in the chats:
// the same composer has it again afterwards. Files last no longer than the page, for they are too large to be stored.
import { forgetDraft, keepDraft, keptDraft } from '@/conversation/drafts/keptDrafts';
import { ZERuv } from '@/framework/app/ZERuv';
import type { ComposerProps } from '../composing';
import type { MailComposerAttachment } from './attachments';
import type { ComposerTexts } from './composerRules';

const keptFiles = new Map<string, readonly MailComposerAttachment[]>();

export class KeptTexts {
  /** Made while the user is still known. */
  readonly #key: string;
  /** Once the stored draft says something else, that is newer. */
  readonly #replaces: string;

  constructor({ mode, mailboxContextId, source }: ComposerProps, initial: ComposerTexts) {
    this.#key = ['mail', ZERuv.loginInfo.uid, mailboxContextId, mode, source?.id].join(':');
    this.#replaces = JSON.stringify(initial);
  }

  read(): ComposerTexts | undefined {
    const kept = keptDraft(this.#key);
    return kept?.replaces === this.#replaces ? JSON.parse(kept.draft) : undefined;
  }

  get files(): readonly MailComposerAttachment[] | undefined {
    return this.read() && keptFiles.get(this.#key);
  }

  /** The files are missing while they are still being read. */
  keep(texts: ComposerTexts, files?: readonly MailComposerAttachment[]): void {
    if (files) keptFiles.set(this.#key, files);
    keepDraft(this.#key, { draft: JSON.stringify(texts), replaces: this.#replaces });
  }

  forget(): void {
    keptFiles.delete(this.#key);
    forgetDraft(this.#key);
  }
}
