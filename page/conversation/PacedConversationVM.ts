import { ConversationVM } from '@/im/conversation/ConversationVM';

const PAUSE_MS = 16;

/**
 * Each notification is drawn and measured at once, which a burst of messages would pay for a thousand times. Here the
 * first one is, and all that come during the pause after it are drawn together.
 */
export class PacedConversationVM extends ConversationVM {
  /** Present from a drawing to the end of its pause. */
  #held?: ((() => void) | undefined)[];
  #pause?: ReturnType<typeof setTimeout>;
  /** Before that no view reports a drawing, and a pause would never end. */
  #isMounted = false;

  override notifyListener(afterRender?: () => void): void {
    if (!this.#isMounted) super.notifyListener(afterRender);
    else if (this.#held) this.#held.push(afterRender);
    else this.#draw([afterRender]);
  }

  override didMount(): void {
    this.#isMounted = true;
    super.didMount();
  }

  override didUnMount(): void {
    this.#isMounted = false;
    super.didUnMount();
    clearTimeout(this.#pause);
    this.#held = undefined;
  }

  #draw(callbacks: ((() => void) | undefined)[]): void {
    this.#held = [];
    super.notifyListener(() => {
      this.#pause = setTimeout(() => this.#endPause(), PAUSE_MS);
      for (const afterRender of callbacks) afterRender?.();
    });
  }

  #endPause(): void {
    const held = this.#held ?? [];
    this.#held = undefined;
    if (held.length > 0) this.#draw(held);
  }
}
