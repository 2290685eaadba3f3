// Which conversation with the agent belongs to a place. A new window goes on with that which was left last, and from
// then on each has its own, or none.
import { ZERuv } from '@/framework/app/ZERuv';
import { safeLocalStorage, safeSessionStorage } from '@/framework/session/safeStorage';
import { listStoredSessions } from '@/framework/session/sessionScope';

/** Each goes on with the user, the space and the chat. */
export const WORKBENCH_KEY = 'summary-workbench-session:v2:';
export const AGENT_CHAT_KEY = 'agent-chat-session:';

interface Conversation {
  /** Empty until the first message. */
  sessionId: string;
}

export function takeConversation<Kept extends Conversation>(key: string): Kept | Conversation {
  const taken = safeSessionStorage.getItem(key) ?? safeLocalStorage.getItem(key) ?? '';
  safeSessionStorage.setItem(key, taken);
  // Earlier versions kept the session's id alone.
  return taken.startsWith('{') ? JSON.parse(taken) : { sessionId: taken };
}

/** Nothing when a new one is about to begin here. Another window's stays. */
export function keepConversation(key: string, kept?: Conversation): void {
  const conversation = kept ? JSON.stringify(kept) : '';
  const isLast = safeLocalStorage.getItem(key) === safeSessionStorage.getItem(key);
  safeSessionStorage.setItem(key, conversation);
  if (conversation) safeLocalStorage.setItem(key, conversation);
  else if (isLast) safeLocalStorage.removeItem(key);
}

/** As a window closes: the next one finds what this one had, whatever others have begun since. */
export function leaveConversations(): void {
  const { uid } = ZERuv.loginInfo;
  // Once the user has signed out there is no next one, and this one may still be open.
  if (!listStoredSessions(safeLocalStorage).some((session) => session.uid === uid)) return;
  const places = [`${WORKBENCH_KEY}${encodeURIComponent(uid)}:`, `${AGENT_CHAT_KEY}${uid}/`];
  for (const key of safeSessionStorage.keys()) {
    const own = places.some((place) => key.startsWith(place)) && safeSessionStorage.getItem(key);
    if (own) safeLocalStorage.setItem(key, own);
  }
}
