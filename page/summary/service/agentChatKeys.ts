// What is left of each chat's agent conversation when the page reloads. All windows share it, and signing out removes it.
import { generateUUID } from '@/framework/app/deviceIdentity';
import { safeLocalStorage } from '@/framework/session/safeStorage';
import { isJsonObject } from '@/imClient/frames';
import type { SummaryTaskReference } from './records';

/** Stands for the chat of a conversation that belongs to none. */
const NO_CHAT = '__workbench__';

type ChatId = string | undefined;
type QuotedSummary = Pick<SummaryTaskReference, 'task_id' | 'title'>;

const sessionKey = (chatId: ChatId) => `agent-chat-session:${chatId || NO_CHAT}`;
const requestKey = (chatId: ChatId) => `agent-chat-request:${chatId || NO_CHAT}`;
const referencedKey = (chatId: ChatId) => `agent-chat-referenced:${chatId || NO_CHAT}`;

export const genSessionId = generateUUID;
export const genRequestId = generateUUID;

export const readAgentChatSession = (chatId: ChatId) => safeLocalStorage.getItem(sessionKey(chatId)) ?? '';
export const writeAgentChatSession = (chatId: ChatId, id: string) => writeId(sessionKey(chatId), id);
export const clearAgentChatSession = (chatId: ChatId) => safeLocalStorage.removeItem(sessionKey(chatId));

/** The id of the last message that was answered. */
export const readAgentChatRequestId = (chatId: ChatId) => safeLocalStorage.getItem(requestKey(chatId)) ?? '';
export const writeAgentChatRequestId = (chatId: ChatId, id: string) => writeId(requestKey(chatId), id);
export const clearAgentChatRequestId = (chatId: ChatId) => safeLocalStorage.removeItem(requestKey(chatId));

export function readAgentChatReferenced(chatId: ChatId): QuotedSummary | undefined {
  try {
    const stored: unknown = JSON.parse(safeLocalStorage.getItem(referencedKey(chatId)) ?? '');
    if (!isJsonObject(stored)) return undefined;
    const { task_id, title } = stored;
    return typeof task_id === 'number' && typeof title === 'string' ? { task_id, title } : undefined;
  } catch {
    return undefined;
  }
}

export function writeAgentChatReferenced(chatId: ChatId, quoted: QuotedSummary | undefined): void {
  const kept = quoted && JSON.stringify({ task_id: quoted.task_id, title: quoted.title });
  if (kept) safeLocalStorage.setItem(referencedKey(chatId), kept);
  else clearAgentChatReferenced(chatId);
}

export function clearAgentChatReferenced(chatId: ChatId): void {
  safeLocalStorage.removeItem(referencedKey(chatId));
}

function writeId(key: string, id: string): void {
  if (id) safeLocalStorage.setItem(key, id);
}
