// What is left of each chat's agent conversation when the page reloads. All windows share it, and signing out removes it.
import { generateUUID } from '@/framework/app/deviceIdentity';
import { ZERuv } from '@/framework/app/ZERuv';
import { readStoredJson, safeLocalStorage } from '@/framework/session/safeStorage';
import { isJsonObject } from '@/imClient/frames';
import type { SummaryTaskReference } from './records';

/** Stands for the chat of a conversation that belongs to none. */
const NO_CHAT = '__workbench__';

export interface AgentChatPlace {
  spaceId: string;
  chatId: string | undefined;
}

type QuotedSummary = Pick<SummaryTaskReference, 'task_id' | 'title'>;

/** Several users and spaces can have a chat in common, or none. */
const keyOf = (kind: 'session' | 'request' | 'referenced', { spaceId, chatId }: AgentChatPlace) =>
  `agent-chat-${kind}:${ZERuv.loginInfo.uid}/${spaceId}/${chatId || NO_CHAT}`;

export const genSessionId = generateUUID;
export const genRequestId = generateUUID;

export const readAgentChatSession = (place: AgentChatPlace) => read(keyOf('session', place));
export const writeAgentChatSession = (place: AgentChatPlace, id: string) => write(keyOf('session', place), id);
export const clearAgentChatSession = (place: AgentChatPlace) => safeLocalStorage.removeItem(keyOf('session', place));

/** The id of the last message that was answered. */
export const readAgentChatRequestId = (place: AgentChatPlace) => read(keyOf('request', place));
export const writeAgentChatRequestId = (place: AgentChatPlace, id: string) => write(keyOf('request', place), id);
export const clearAgentChatRequestId = (place: AgentChatPlace) => safeLocalStorage.removeItem(keyOf('request', place));

export function readAgentChatReferenced(place: AgentChatPlace): QuotedSummary | undefined {
  const quoted = readStoredJson(safeLocalStorage, keyOf('referenced', place));
  if (!isJsonObject(quoted)) return undefined;
  const { task_id, title } = quoted;
  return typeof task_id === 'number' && typeof title === 'string' ? { task_id, title } : undefined;
}

export function writeAgentChatReferenced(place: AgentChatPlace, { task_id, title }: QuotedSummary): void {
  write(keyOf('referenced', place), JSON.stringify({ task_id, title }));
}

export const clearAgentChatReferenced = (place: AgentChatPlace) =>
  safeLocalStorage.removeItem(keyOf('referenced', place));

const read = (key: string) => safeLocalStorage.getItem(key) ?? '';

function write(key: string, value: string): void {
  if (value) safeLocalStorage.setItem(key, value);
}
