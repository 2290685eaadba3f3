/*
 * Builds the record of the agent behind a bot from two sources: what was reported and stored in
 * the `agents` table, and what can be computed from the bot's rooms and messages. Card and file
 * lookups both go through `getAgent`, so they refuse a bot that has no stored agent, whereas
 * `reportAgent` creates one. Sessions are computed anew for each card and are not stored.
 */
import type { JsonObject } from '@/imClient/frames';
import type { Service } from '../service';
import { table } from '../store/table';
import { previewOf } from './messageRecords';
import { notFound } from './Refusal';
import { peerOf, type Room, roomsOf } from './rooms';
import { isoTime, nowInSeconds } from './time';
import { nameOf } from './users';

export interface AgentFile {
  name: string;
  category: 'identity' | 'tools' | 'other' | 'memory';
  content: string;
}

/** What the agent behind a bot has reported of itself. */
export interface Agent {
  /** Fields of its card as they go out; they stand over the computed ones, and null leaves one out. */
  fields: JsonObject;
  files: AgentFile[];
  /** Seconds. */
  syncedAt: number;
}

export const agents = table<Agent>('agents');

const RUNNING_SECONDS = 60;
const CONTEXT_TOKENS = 128_000;
const TOKENS_OF_THE_PROMPT = 6000;

function getAgent(service: Service, uid: string): Agent {
  const agent = agents(service).get(uid);
  if (!agent) throw notFound('entry');
  return agent;
}

/**
 * The size is in UTF-8 bytes, not characters: a content of `文件` counts 6.
 */
const fileEntry = ({ name, content }: AgentFile) => ({ file_name: name, file_size: Buffer.byteLength(content) });

export function agentCardRecord(service: Service, uid: string): JsonObject {
  const { fields, files } = getAgent(service, uid);
  const sessions = roomsOf(service, uid).map((room) => sessionRecord(service, room, uid));
  const card = {
    last_report_at: isoTime(),
    sessions,
    session_total: sessions.length,
    session_running_count: sessions.filter(({ status }) => status === 'running').length,
    core_files: files
      .filter(({ category }) => category !== 'memory')
      .map((file) => ({ ...fileEntry(file), category: file.category })),
    memory_files: files.filter(({ category }) => category === 'memory').map(fileEntry),
    ...fields,
  };
  // Runs after the reported fields are merged, so `{ sessions: null }` removes the list while
  // `session_total` still goes out.
  return Object.fromEntries(Object.entries(card).filter(([, value]) => value !== null));
}

/** Each chat of the bot is a session, whose context fills with what was said there. */
function sessionRecord(service: Service, room: Room, uid: string) {
  const { messages } = service.store.messages.room(room.key);
  // An empty room counts as last active at second 0, which makes its session `done`.
  const lastActive = messages.at(-1)?.timestamp ?? 0;
  const characters = messages.reduce((sum, message) => sum + previewOf(message).length, 0);
  const [peerName, displayName] = peerNames(service, room, uid);
  // Context starts at the 6,000 of the prompt and grows by one per preview character: 500
  // characters give 6,500, and from 122,000 on it stays at 128,000.
  return {
    session_id: Buffer.from(room.key).toString('hex'),
    session_key: `agent:${uid}:${room.kind}:${peerName}`,
    status: nowInSeconds() - lastActive < RUNNING_SECONDS ? 'running' : 'done',
    channel: 'pelmark',
    peer_type: room.kind === 'direct' ? 'private' : 'group',
    peer_name: peerName,
    peer_display_name: displayName,
    model: 'local-echo-1',
    context_used: Math.min(CONTEXT_TOKENS, TOKENS_OF_THE_PROMPT + characters),
    context_total: CONTEXT_TOKENS,
    last_active_at: isoTime(lastActive),
  };
}

/**
 * The first name is an identifier and goes into `session_key`; the second is the one to display.
 */
function peerNames(service: Service, room: Room, uid: string): [name: string, displayName: string] {
  if (room.kind === 'direct') return [peerOf(room, uid), nameOf(service, peerOf(room, uid))];
  return room.kind === 'group' ? [room.group.no, room.group.name] : [room.thread.shortId, room.thread.name];
}

export function agentFileRecord(service: Service, uid: string, name: string) {
  const { files, syncedAt } = getAgent(service, uid);
  const file = files.find((each) => each.name === name);
  if (!file) throw notFound('file');
  return { ...fileEntry(file), last_synced_at: isoTime(syncedAt), content: file.content };
}

/** Changes fields of the card. A bot without an agent gets one. */
export function reportAgent(service: Service, uid: string, fields: JsonObject): void {
  // Reporting fields again keeps the files and `syncedAt` of an existing agent, and fields not
  // mentioned stay as they were.
  const agent = agents(service).get(uid) ?? { fields: {}, files: [], syncedAt: nowInSeconds() };
  agents(service).set(uid, { ...agent, fields: { ...agent.fields, ...fields } });
}
