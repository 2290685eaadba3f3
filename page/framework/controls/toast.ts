import type { ReactNode } from 'react';
import type { ToastOptions } from './ToastCard';
import type { Tone } from './ToneIcon';
import { type ToastHandle, toastStack } from './toastStack';

export type { ToastHandle };

const showing =
  (tone: Tone) =>
  (content: ReactNode, options?: ToastOptions): ToastHandle =>
    toastStack.show(tone, content, options);

/**
 * Short notices at the top of the window: `toast.success(text, { duration: 3 })`. They need no host in the tree. Of what
 * went wrong or was refused `beginDeed` tells; a warning here only asks for attention.
 */
export const toast = {
  success: showing('success'),
  info: showing('info'),
  warning: showing('warning'),
};
