import type { TextKey } from '../text/i18n';
import { type ToastHandle, toast } from './toast';
import { toastFailure } from './toastFailure';

/** The one toast in which a form says what is wrong. Failures stay until closed, so the form takes its own back. */
export class Complaint {
  #shown: ToastHandle | undefined;

  show(text: string, tone: 'error' | 'warning' = 'error'): void {
    this.withdraw();
    this.#shown = toast[tone](text);
  }

  /** The failure's own message, or else the given text. */
  showFailure(failure: unknown, fallback?: TextKey): void {
    this.withdraw();
    this.#shown = toastFailure(failure, fallback);
  }

  withdraw(): void {
    this.#shown?.close();
    this.#shown = undefined;
  }
}
