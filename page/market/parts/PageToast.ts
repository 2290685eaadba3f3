import { type ToastHandle, toast } from '@/framework/controls/toast';

const TOAST_SECONDS = 3;

/** A page's notices, one at a time: "Published" takes the place of "Saved". */
export class PageToast {
  #shown?: ToastHandle;

  readonly show = (text: string, tone: 'success' | 'warning' = 'success'): void => {
    this.#shown?.close();
    this.#shown = toast[tone](text, { duration: TOAST_SECONDS });
  };
}
