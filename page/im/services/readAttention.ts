/** Whether the user really looks at a conversation: then it may be marked read, and a new message needs no alert. */
import type { Unsubscribe } from '@/imClient/listeners';

export interface AttentionInput {
  chatModuleActive: boolean;
  documentVisible: boolean;
  windowFocused: boolean;
  /** The conversation's message area is on screen. */
  currentConversation: boolean;
  newMessageVisible: boolean;
}

/** The main menus beside whose page a conversation is read. A page without the main window has none, and may show one. */
export function isConversationMenu(menuId: string | undefined): boolean {
  return menuId === undefined || menuId === 'chat' || menuId === 'appbot';
}

/** A message that the user sees arrive needs no alert. */
export function shouldSuppressImmediateAlert(input: AttentionInput): boolean {
  const { chatModuleActive, documentVisible, windowFocused, currentConversation, newMessageVisible } = input;
  return chatModuleActive && documentVisible && windowFocused && currentConversation && newMessageVisible;
}

export function shouldMarkConversationRead(input: AttentionInput): boolean {
  return shouldSuppressImmediateAlert(input);
}

/** Who saw a message arrive. An alert that is still pending for another session is dropped. */
export interface MessageAttentionSession {
  accountId: string;
  spaceId: string;
  loginToken: string | undefined;
}

export function isSameMessageAttentionSession(a: MessageAttentionSession, b: MessageAttentionSession): boolean {
  return a.accountId === b.accountId && a.spaceId === b.spaceId && a.loginToken === b.loginToken;
}

/** Lets a host that embeds the page forbid marking anything read. The client itself has none. */
export interface ReadAttentionGate {
  allowed: boolean;
  /** Called when `allowed` changes. */
  listeners: Set<() => void>;
}

export function isImReadAttentionAllowed(gate?: ReadAttentionGate): boolean {
  return gate?.allowed ?? true;
}

export function subscribeImReadAttention(listener: () => void, gate?: ReadAttentionGate): Unsubscribe {
  gate?.listeners.add(listener);
  return () => void gate?.listeners.delete(listener);
}

/** A closing view clears the page's open-conversation slot only while the slot still holds what it put there. */
export function isOwnedConversationSingleton<T>(current: T | undefined, owned: T | undefined): boolean {
  return owned != null && current === owned;
}
