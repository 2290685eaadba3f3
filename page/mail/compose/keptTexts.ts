// What was typed outlives a reload and a session that expires, as it does in the chats: the same composer has it again
// afterwards. Files don't, for they are too large.
import { forgetDraft, keepDraft, keptDraft } from '@/conversation/drafts/keptDrafts';
import { ZERuv } from '@/framework/app/ZERuv';
import type { ComposerProps } from '../composing';
import type { ComposerTexts } from './composerRules';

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

  keep(texts: ComposerTexts): void {
    keepDraft(this.#key, { draft: JSON.stringify(texts), replaces: this.#replaces });
  }

  forget(): void {
    forgetDraft(this.#key);
  }
}
