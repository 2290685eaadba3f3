import { invalid, Refusal } from '../../domain/Refusal';
import { nameOfRoom, roomsOf, standsInSpace } from '../../domain/rooms';
import { nameOf } from '../../domain/users';
import type { Call } from '../../http/api';
import { Fields } from '../../http/Fields';
import { choiceIn } from '../../http/requestParts';
import { RefusalCode, refusal } from '../envelope';
import { invitablePeople } from '../people';
import { checkSource, SOURCE_TYPES, type SourceRef, SourceType, sourceOfRoom, sourceRecord } from '../sources';
import { findTask, maySee, type Task, type TimeRange } from '../tasks';

/** What a conversation with the agent is about, in the fields of the wire. */
export interface Context {
  selected_channels: { chat_id: string; chat_type: keyof typeof SOURCE_TYPES; name: string; is_archived?: boolean }[];
  documents: { document_id: string; title: string }[];
  participants: { user_id: string; user_name: string }[];
  template: { template_id: string; label: string; requirement: string; version?: number } | null;
  time_range: (TimeRange & { label: string; source: string }) | null;
  referenced_task_ids: number[];
}

/** Reads the scope that a client sends. The caller must be able to read every source of it. */
export function contextIn(call: Call, fields: Fields): Context {
  const { service, uid, spaceId } = call;
  const items = (name: string) => (fields.has(name) ? fields.items(name) : []);
  const record = (name: string) => (fields.has(name) ? new Fields(fields.record(name)) : undefined);
  const template = record('template');
  const range = record('time_range');

  const invited = items('participants').map((item) => item.text('user_id'));
  return {
    selected_channels: items('selected_channels').map((item) => channelIn(call, item)),
    documents: items('documents').map((item) => {
      const { id } = checkSource(service, uid, { type: SourceType.document, id: item.text('document_id') });
      return { document_id: id, title: item.optionalText('title')?.trim() || id };
    }),
    participants: invitablePeople(service, spaceId, uid, invited).map((user_id) => ({
      user_id,
      user_name: nameOf(service, user_id),
    })),
    template: template
      ? {
          template_id: template.text('template_id'),
          label: template.text('label'),
          requirement: template.text('requirement'),
          ...(template.has('version') && { version: template.count('version') }),
        }
      : null,
    time_range: range ? { ...rangeIn(range), label: range.text('label'), source: range.text('source') } : null,
    referenced_task_ids: referencesIn(call, fields).map(({ id }) => id),
  };
}

export function referencesIn({ service, uid, spaceId }: Call, fields: Fields): Task[] {
  if (!fields.has('referenced_task_ids')) return [];
  return fields.texts('referenced_task_ids').map((id) => {
    const task = findTask(service, id);
    if (task?.spaceId === spaceId && maySee(task, uid)) return task;
    throw refusal(RefusalCode.noSource, '引用的总结已不可用', 'The referenced summary is no longer available.');
  });
}

function channelIn({ service, uid }: Call, item: Fields): Context['selected_channels'][number] {
  const chat_type = choiceIn(item, 'chat_type', ['group', 'thread', 'direct']);
  const { id } = checkSource(service, uid, { type: SOURCE_TYPES[chat_type], id: item.text('chat_id') });
  const is_archived = item.optionalFlag('is_archived');
  return {
    chat_id: id,
    chat_type,
    name: item.optionalText('name')?.trim() || id,
    ...(is_archived !== undefined && { is_archived: is_archived === 1 }),
  };
}

function rangeIn(fields: Fields): TimeRange {
  const [start, end] = [timeIn(fields, 'start'), timeIn(fields, 'end')];
  if (start > end) throw invalid('end');
  return { start, end };
}

function timeIn(fields: Fields, name: string): string {
  const time = new Date(fields.text(name));
  if (Number.isNaN(time.getTime())) throw invalid(name);
  return time.toISOString();
}

export function sourcesOf({ selected_channels, documents }: Context): SourceRef[] {
  return [
    ...selected_channels.map(({ chat_id, chat_type }) => ({ type: SOURCE_TYPES[chat_type], id: chat_id })),
    ...documents.map(({ document_id }) => ({ type: SourceType.document, id: document_id })),
  ];
}

/** What a new task is to read: the chosen sources, else those of the referenced summaries. */
export function sourcesForTask(call: Call, context: Context): SourceRef[] {
  const chosen = sourcesOf(context);
  return chosen.length > 0 ? chosen : context.referenced_task_ids.flatMap((id) => sourcesOfTask(call, id));
}

/** As this user names them, and as far as they can read them. */
function sourcesOfTask({ service, uid }: Call, id: number): SourceRef[] {
  const task = findTask(service, id);
  if (!task) return [];
  return task.sources.flatMap((source) => {
    try {
      return checkSource(service, uid, { ...source, id: sourceRecord(service, task, uid, source).source_id });
    } catch (error) {
      if (error instanceof Refusal) return [];
      throw error;
    }
  });
}

/** Whether both ask for the same: the order counts as little as the names do. */
export function isSameScope(one: Context, other: Context): boolean {
  return fingerprint(one) === fingerprint(other);
}

function fingerprint(context: Context): string {
  const { participants, template, time_range, referenced_task_ids } = context;
  return JSON.stringify([
    sourcesOf(context)
      .map(({ type, id }) => `${type}/${id}`)
      .sort(),
    participants.map(({ user_id }) => user_id).sort(),
    template && [template.template_id, template.requirement],
    time_range && [time_range.start, time_range.end],
    [...referenced_task_ids].sort(),
  ]);
}

/** Part of a longer word, which Chinese characters never are. */
const LETTER = /[[\p{L}\p{N}]--\p{Script=Han}]/v;

/**
 * The groups and threads that a message names by their whole name, and that aren't chosen yet. A person's name is no
 * name of a chat, and a summary of documents has no chats.
 */
export function chatsNamedIn({ service, uid, spaceId }: Call, message: string, context: Context) {
  if (context.documents.length > 0) return [];
  return roomsOf(service, uid).flatMap((room): Context['selected_channels'] => {
    if (room.kind === 'direct' || !standsInSpace(room, uid, spaceId)) return [];
    // Only groups can be asked about together with their members.
    if (room.kind === 'thread' && context.participants.length > 0) return [];
    const name = nameOfRoom(service, room, uid);
    const { id } = sourceOfRoom(room, uid);
    const isChosen = context.selected_channels.some(({ chat_id }) => chat_id === id);
    return isChosen || !isNamed(name, message) ? [] : [{ chat_id: id, chat_type: room.kind, name }];
  });
}

function isNamed(name: string, message: string): boolean {
  for (let at = message.indexOf(name); at >= 0; at = message.indexOf(name, at + 1)) {
    if (!LETTER.test(message.charAt(at - 1)) && !LETTER.test(message.charAt(at + name.length))) return true;
  }
  return false;
}
