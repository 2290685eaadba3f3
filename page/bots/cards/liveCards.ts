// Rows leave the document when they scroll away and when the chat changes. A drawing that the user has touched waits
// here for its row's return, with what was typed and the submission under way.
import { ZERuv } from '@/framework/app/ZERuv';
import { wholePage } from '@/framework/leaving/places';
import { resolveEffectiveCardContent } from '@/im/conversation/changes/progressCard';
import { messageKeyOf } from '@/im/conversation/list/messageOrder';
import type { MessageWrap } from '@/im/message/messageWrap';
import { textOf } from '@/imClient/contents';
import { classifyCardSender } from '@/messages/cards/cardSender';
import type { InteractiveCardContent } from '@/messages/cards/interactiveCardContent';
import { CardSubmitVM } from './CardSubmitVM';
import { type Caret, copyInput, findCaret, putCaret } from './cardFields';
import { type CardToDraw, cardBodyOf } from './decideCardBody';
import { recordsIn } from './drawing/recordsIn';
import type { CardAction, CardDrawing, renderZunoCard } from './drawing/renderZunoCard';

const MAX_WAITING = 100;

const waiting = new Map<string, LiveCard>();
/** Where a drawing has just left with the focus in it. A form that goes on says in which field. */
const placesOfFocus = new Map<string, Caret | undefined>();

/** One drawing of a card, with its submissions. */
export class LiveCard {
  readonly drawing: CardDrawing;
  readonly form: CardSubmitVM;
  readonly #place: string;
  readonly #drawingKey: string;
  /** As its row shows it: the chat may have been loaded anew meanwhile. */
  #message: MessageWrap;
  #touched = false;
  /** Present once something was typed. */
  #letGo?: () => void;
  #onAction?: (action: CardAction) => void;

  /**
   * The drawing that waits for this message if the card still reads the same, else a new one, in which the user goes on.
   * Drawing may throw.
   */
  static take(message: MessageWrap, body: CardToDraw, render: typeof renderZunoCard): LiveCard {
    const place = placeOf(message);
    const kept = waiting.get(place);
    waiting.delete(place);
    if (kept && kept.#drawingKey === body.drawingKey) {
      kept.#message = message;
      return kept;
    }
    kept?.end();
    const card = new LiveCard(message, body, render);
    if (kept?.form.isOpen) card.#goOnFrom(kept);
    return card;
  }

  private constructor(message: MessageWrap, body: CardToDraw, render: typeof renderZunoCard) {
    this.#place = placeOf(message);
    this.#drawingKey = body.drawingKey;
    this.#message = message;
    this.form = new CardSubmitVM(message.message);
    this.drawing = render(body, (action) => {
      this.#touched = true;
      this.#onAction?.(action);
    });
    this.drawing.element.addEventListener('input', () => {
      this.#touched = true;
      this.form.isSent = false;
      this.#letGo ??= wholePage.hold({
        name: 'base.leaving.form',
        outlives: 'place',
        isUnfinished: () => !this.form.isSent && this.#holds(this.drawing.getNewInputs()),
      });
    });
  }

  showIn(mount: HTMLElement, onAction: (action: CardAction) => void): void {
    this.#onAction = onAction;
    mount.append(this.drawing.element);
    if (!placesOfFocus.has(this.#place)) return;
    const caret = placesOfFocus.get(this.#place);
    if (caret && putCaret(caret, this.drawing.getFields())) return;
    // The answer to a form replaces the button that was pressed. The keyboard goes on from the message.
    this.#messageBody?.focus({ preventScroll: true });
  }

  /** Its row is leaving, or its card has changed. */
  release(): void {
    this.#onAction = undefined;
    if (this.#messageBody?.contains(document.activeElement)) {
      placesOfFocus.set(this.#place, this.form.isOpen ? findCaret(this.drawing.getFields()) : undefined);
      queueMicrotask(() => placesOfFocus.clear());
    }
    this.drawing.element.remove();
    if (!this.#touched) {
      this.drawing.end();
      return;
    }
    forget(this.#place);
    waiting.set(this.#place, this);
    const [oldest] = waiting.keys();
    if (oldest !== undefined && waiting.size > MAX_WAITING) forget(oldest);
  }

  end(): void {
    this.#letGo?.();
    this.form.dispose();
    this.drawing.end();
  }

  #goOnFrom({ drawing, form }: LiveCard): void {
    this.#touched = true;
    // The same map, since a reason may still be being written.
    this.form.reasons = form.reasons;
    this.drawing.toggle(drawing.getToggled());
    const [from, to] = [drawing.getFields(), this.drawing.getFields()];
    for (const id of drawing.getNewInputs()) copyInput(from.get(id), to.get(id));
  }

  /** It may have been recalled, or been answered elsewhere, while its row was out of sight. */
  #holds(inputs: readonly string[]): boolean {
    const message = this.#message;
    if (message.revoke || message.isDeleted) return false;
    const content = resolveEffectiveCardContent(message) as InteractiveCardContent;
    const body = cardBodyOf(content, classifyCardSender(message.fromUID));
    return body.kind === 'card' && recordsIn(body.card).some(({ id }) => inputs.includes(textOf(id)));
  }

  get #messageBody(): HTMLElement | null {
    return this.drawing.element.closest('[tabindex]');
  }
}

function forget(place: string): void {
  waiting.get(place)?.end();
  waiting.delete(place);
}

/** With the viewer, so that the next one to sign in finds nothing typed. */
function placeOf(message: MessageWrap): string {
  return [ZERuv.loginInfo.uid, message.channel.channelID, messageKeyOf(message)].join('\n');
}
