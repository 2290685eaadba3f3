// What is left of each chat's agent conversation when the page reloads. All windows share it, and signing out removes it.
import { generateUUID } from '@/framework/app/deviceIdentity';
import { safeLocalStorage } from '@/framework/session/safeStorage';
import { isJsonObject, type JsonObject } from '@/imClient/frames';
import type { SummaryTaskReference } from './records';

/** Stands for the chat of a conversation that belongs to none. */
const NO_CHAT = '__workbench__';

export interface AgentChatPlace {
  spaceId: string;
  chatId: string | undefined;
}

type QuotedSummary = Pick<SummaryTaskReference, 'task_id' | 'title'>;

const sessionKey = ({ chatId }: AgentChatPlace) => `agent-chat-session:${chatId || NO_CHAT}`;
const requestKey = ({ chatId }: AgentChatPlace) => `agent-chat-request:${chatId || NO_CHAT}`;
const referencedKey = ({ chatId }: AgentChatPlace) => `agent-chat-referenced:${chatId || NO_CHAT}`;

export const genSessionId = generateUUID;
export const genRequestId = generateUUID;

export const readAgentChatSession = (place: AgentChatPlace) => readId(sessionKey(place), place);
export const writeAgentChatSession = (place: AgentChatPlace, id: string) => write(sessionKey(place), place, id);
export const clearAgentChatSession = (place: AgentChatPlace) => clear(sessionKey(place), place);

/** The id of the last message that was answered. */
export const readAgentChatRequestId = (place: AgentChatPlace) => readId(requestKey(place), place);
export const writeAgentChatRequestId = (place: AgentChatPlace, id: string) => write(requestKey(place), place, id);
export const clearAgentChatRequestId = (place: AgentChatPlace) => clear(requestKey(place), place);

export function readAgentChatReferenced(place: AgentChatPlace): QuotedSummary | undefined {
  const quoted = readSpaces(referencedKey(place), place)[place.spaceId];
  if (!isJsonObject(quoted)) return undefined;
  const { task_id, title } = quoted;
  return typeof task_id === 'number' && typeof title === 'string' ? { task_id, title } : undefined;
}

export function writeAgentChatReferenced(place: AgentChatPlace, { task_id, title }: QuotedSummary): void {
  write(referencedKey(place), place, { task_id, title });
}

export const clearAgentChatReferenced = (place: AgentChatPlace) => clear(referencedKey(place), place);

// A key names only the chat, which several spaces can have in common, or none. So its value tells them apart.

/** An older value names no space, and counts for the one that asks. */
function readSpaces(key: string, { spaceId }: AgentChatPlace): JsonObject {
  const text = safeLocalStorage.getItem(key);
  if (!text) return {};
  const stored = parse(text);
  return isJsonObject(stored) && !('task_id' in stored) ? stored : { [spaceId]: stored };
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

function readId(key: string, place: AgentChatPlace): string {
  const id = readSpaces(key, place)[place.spaceId];
  return typeof id === 'string' ? id : '';
}

function write(key: string, place: AgentChatPlace, value: unknown): void {
  if (value) safeLocalStorage.setItem(key, JSON.stringify({ ...readSpaces(key, place), [place.spaceId]: value }));
}

function clear(key: string, place: AgentChatPlace): void {
  const { [place.spaceId]: _own, ...others } = readSpaces(key, place);
  if (Object.keys(others).length > 0) safeLocalStorage.setItem(key, JSON.stringify(others));
  else safeLocalStorage.removeItem(key);
}
