import type { MessageWrap } from '../../message/messageWrap';
import { isShown } from './displayList';
import { isMessageSelectable } from './displayRules';
import { compareMessages, messageKeyOf } from './messageOrder';

/**
 * The checked messages of multi-select mode. It knows them by key, since after each reconnection the list consists of
 * new objects. What isn't loaded doesn't count: nobody may delete or forward what they can't see ticked.
 */
export class Selection {
  readonly #keys = new Set<string>();
  readonly #findLoaded: (key: string) => MessageWrap | undefined;

  constructor(findLoaded: (key: string) => MessageWrap | undefined) {
    this.#findLoaded = findLoaded;
  }

  get messages(): MessageWrap[] {
    return this.#loaded.filter((message) => isShown(message) && isMessageSelectable(message)).sort(compareMessages);
  }

  set(message: MessageWrap, checked: boolean): void {
    if (checked) this.#keys.add(messageKeyOf(message));
    else this.#keys.delete(messageKeyOf(message));
    message.checked = checked;
    message.touch();
  }

  /** For messages that are about to enter the list. */
  tick(messages: readonly MessageWrap[]): void {
    if (this.#keys.size === 0) return;
    for (const message of messages) message.checked = this.#keys.has(messageKeyOf(message));
  }

  /** True when anything was checked. */
  clear(): boolean {
    const hadAny = this.#keys.size > 0;
    for (const message of this.#loaded) this.set(message, false);
    this.#keys.clear();
    return hadAny;
  }

  get #loaded(): MessageWrap[] {
    return Array.from(this.#keys, this.#findLoaded).filter((message) => message !== undefined);
  }
}
