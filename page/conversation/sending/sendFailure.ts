import { toast } from '@/framework/controls/toast';

/** A failure of which the user has been told already. */
export class ToastedError extends Error {}

export function failWithToast(text: string, message = text): never {
  toast.error(text);
  throw new ToastedError(message);
}
