// The renderer gives a drawing names that count in the whole page. They are taken back before it gets there.
import { recordsIn } from './recordsIn';

let drawings = 0;

export function confineToCard(drawing: HTMLElement, card: unknown): void {
  // An element's id becomes a global of the window, and some globals mean something to the client.
  const authored = new Set(recordsIn(card).map(({ id }) => id));
  for (const element of drawing.querySelectorAll<HTMLElement>('[id]')) {
    if (!authored.has(element.id)) continue;
    element.dataset.cardId = element.id;
    element.removeAttribute('id');
  }
  for (const toggle of drawing.querySelectorAll('[aria-controls]')) toggle.removeAttribute('aria-controls');

  // Radio buttons of one name are one group: a choice in this card would clear the same choice in its twin above.
  const prefix = `card-${++drawings}-`;
  for (const input of drawing.querySelectorAll<HTMLInputElement>('input[name]')) input.name = prefix + input.name;

  // Words with an action are drawn as a link to the page itself, which a disabled action or a middle click follows.
  for (const link of drawing.querySelectorAll('a[href=""]')) {
    for (const type of ['click', 'auxclick']) link.addEventListener(type, (event) => event.preventDefault());
  }
}
