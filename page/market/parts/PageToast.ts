import type { Tone } from '@/framework/controls/ToneIcon';
import { type ToastHandle, toast } from '@/framework/controls/toast';

const TOAST_SECONDS = 3;

/** A page's notices, one at a time: "Published" takes the place of "Saved". A failure stays beside what follows it. */
export class PageToast {
  #shown?: ToastHandle;

  readonly show = (text: string, tone: Tone = 'success'): void => {
    this.#shown?.close();
    this.#shown = undefined;
    if (tone === 'error') toast.error(text);
    else this.#shown = toast[tone](text, { duration: TOAST_SECONDS });
  };
}
