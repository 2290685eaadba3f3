// A toast that is followed by a page load is never read, so it waits in session storage for the next page.

import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { safeSessionStorage } from '@/framework/session/safeStorage';

const TONES = ['success', 'error'] as const;
type Tone = (typeof TONES)[number];

const keyOf = (tone: Tone) => `pendingToast:${tone}`;

export function carryToast(tone: Tone, text: string): void {
  safeSessionStorage.setItem(keyOf(tone), text);
}

export function showCarriedToasts(): void {
  for (const tone of TONES) {
    const text = safeSessionStorage.getItem(keyOf(tone));
    safeSessionStorage.removeItem(keyOf(tone));
    if (text && tone === 'success') toast.success(text);
    else if (text) beginDeed('app.invite.joinFailed')(text);
  }
}
