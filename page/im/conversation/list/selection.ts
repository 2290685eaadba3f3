import type { MessageWrap } from '../../message/messageWrap';
import { isShown } from './displayList';
import { isMessageSelectable } from './displayRules';
import { compareMessages } from './messageOrder';

/** The checked messages of multi-select mode. The view asks at every render, so they are held apart from the list. */
export class Selection {
  readonly #checked = new Set<MessageWrap>();

  get messages(): MessageWrap[] {
    return [...this.#checked]
      .filter((message) => isShown(message) && isMessageSelectable(message))
      .sort(compareMessages);
  }

  set(message: MessageWrap, checked: boolean): void {
    if (checked) this.#checked.add(message);
    else this.#checked.delete(message);
    message.checked = checked;
    message.touch();
  }

  /** True when anything was checked. */
  clear(): boolean {
    const hadAny = this.#checked.size > 0;
    for (const message of this.#checked) this.set(message, false);
    return hadAny;
  }
}
