import { ConversationVM } from '@/im/conversation/ConversationVM';

const PAUSE_MS = 16;

/**
 * Each drawing is measured at once, which a burst of messages would pay for a thousand times. So a pause follows it,
 * and all notifications that come meanwhile are drawn together.
 */
export class PacedConversationVM extends ConversationVM {
  /** Present during the pause. Before it, React draws all notifications of one turn together by itself. */
  #held?: ((() => void) | undefined)[];
  #pause?: ReturnType<typeof setTimeout>;

  override notifyListener(afterRender?: () => void): void {
    if (this.#held) this.#held.push(afterRender);
    else this.#draw([afterRender]);
  }

  override didUnMount(): void {
    super.didUnMount();
    clearTimeout(this.#pause);
    this.#held = undefined;
  }

  #draw(callbacks: ((() => void) | undefined)[]): void {
    super.notifyListener(() => {
      this.#beginPause();
      for (const afterRender of callbacks) afterRender?.();
    });
  }

  #beginPause(): void {
    if (this.#held) return;
    this.#held = [];
    this.#pause = setTimeout(() => {
      const held = this.#held ?? [];
      this.#held = undefined;
      if (held.length > 0) this.#draw(held);
    }, PAUSE_MS);
  }
}
