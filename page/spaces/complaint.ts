import { type ToastHandle, toast } from '@/framework/controls/toast';

/** The one toast in which a form says what is wrong. Failures stay until closed, so the form takes its own back. */
export class Complaint {
  #shown: ToastHandle | undefined;

  show(text: string, tone: 'error' | 'warning' = 'error'): void {
    this.withdraw();
    this.#shown = toast[tone](text);
  }

  withdraw(): void {
    this.#shown?.close();
    this.#shown = undefined;
  }
}
