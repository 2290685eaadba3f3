import type { ChatComposerContext } from './contracts';

/** The view's line to its composer, which is not there at first, nor where the user can't write. */
export class ComposerLink {
  #last?: ChatComposerContext;
  #waitingDraft?: string;
  #waitingText?: string;

  get live(): ChatComposerContext | undefined {
    return this.#last?.isLive ? this.#last : undefined;
  }

  /** Also after its unmount, when it still tells what it held and what it is sending. */
  get last(): ChatComposerContext | undefined {
    return this.#last;
  }

  /** The stored draft goes in first, since it replaces everything. */
  connect(composer: ChatComposerContext, storedDraft: string): void {
    this.#last = composer;
    const draft = this.#waitingDraft ?? storedDraft;
    if (draft) composer.restoreDraft(draft);
    if (this.#waitingText) composer.insertText(this.#waitingText);
    this.#waitingDraft = this.#waitingText = undefined;
  }

  insertText(text: string): void {
    if (this.live) this.live.insertText(text);
    else this.#waitingText = text;
  }

  restoreDraft(text: string): void {
    if (this.live) this.live.restoreDraft(text);
    else this.#waitingDraft = text;
  }

  focus(): void {
    this.live?.focus();
  }

  collapse(): void {
    this.live?.collapse();
  }
}
