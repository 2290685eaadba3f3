// Mails also open by themselves. One that hangs the window would do so again whenever its folder is shown.
import { ZERuv } from '@/framework/app/ZERuv';
import { durableLocalStorage } from '@/framework/durable/durableStorage';

/** Until then another window may just be drawing the mail. */
const LONGEST_DRAWING_MS = 1000;

const noted = new Set<string>();
let notes = 0;

const keyOf = (mailboxId: string, messageId: string) =>
  `zuno:mail:drawing:${ZERuv.loginInfo.uid}/${mailboxId}/${messageId}`;

/** Called right before anything of the mail is drawn. The note outlives the page only if that is killed before the end. */
export function noteDrawing(mailboxId: string, messageId: string): void {
  const key = keyOf(mailboxId, messageId);
  noted.add(key);
  durableLocalStorage.setItem(key, String(Date.now()));
  window.addEventListener('pagehide', forgetNotes);
  const number = ++notes;
  const end = () => setTimeout(() => number === notes && forgetNotes());
  // A hidden window draws no frames.
  if (document.hidden) end();
  else requestAnimationFrame(end);
}

/** Whether the mail was still being drawn when its page was killed. Opened once more and drawn, it no longer counts. */
export function hasHung(mailboxId: string, messageId: string): boolean {
  const since = durableLocalStorage.getItem(keyOf(mailboxId, messageId));
  return since !== null && Math.abs(Date.now() - Number(since)) > LONGEST_DRAWING_MS;
}

function forgetNotes(): void {
  window.removeEventListener('pagehide', forgetNotes);
  for (const key of noted) durableLocalStorage.removeItem(key);
  noted.clear();
}
