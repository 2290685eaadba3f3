// A mail also opens unasked. One that hangs the window would do so again whenever its folder is shown.
import { ZERuv } from '../app/ZERuv';
import { durableLocalStorage } from './durableStorage';

/** Until then another window may just be drawing the same. */
const LONGEST_DRAWING_MS = 1000;
/** A page that tells them still answers, and may draw no further frame. */
const LEAVING = ['pagehide', 'visibilitychange'];

const noted = new Set<string>();
let notes = 0;

const keyOf = (id: string[]) => `zuno:drawing:${[ZERuv.loginInfo.uid, ...id].join('/')}`;

/**
 * Called right before anything of it is drawn, and settled when that is done. The note outlives the page only if that
 * is killed before the end.
 */
export async function noteDrawing(...id: string[]): Promise<void> {
  const key = keyOf(id);
  noted.add(key);
  durableLocalStorage.setItem(key, String(Date.now()));
  for (const event of LEAVING) window.addEventListener(event, forgetNotes);
  const number = ++notes;
  // A hidden window draws no frames.
  if (!document.hidden) await new Promise(requestAnimationFrame);
  await new Promise((resolve) => setTimeout(resolve));
  if (number === notes) forgetNotes();
}

/** Whether it was still being drawn when its page was killed. Once it was drawn after all, it no longer counts. */
export function hasHung(...id: string[]): boolean {
  const since = durableLocalStorage.getItem(keyOf(id));
  return since !== null && Math.abs(Date.now() - Number(since)) > LONGEST_DRAWING_MS;
}

function forgetNotes(): void {
  for (const event of LEAVING) window.removeEventListener(event, forgetNotes);
  for (const key of noted) durableLocalStorage.removeItem(key);
  noted.clear();
}
