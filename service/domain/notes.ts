import { Refusal } from './Refusal';
import { isoTime } from './time';

const MAX_NOTE_BYTES = 10_240;

/** The Markdown note of a group or a thread. */
export interface Note {
  content: string;
  version: number;
  updatedAt: string;
}

/** Deleting a note is writing an empty one: the version goes on counting, and shows again with the next text. */
export function revisedNote(note: Note | undefined, content: string): Note {
  if (Buffer.byteLength(content) > MAX_NOTE_BYTES) {
    throw new Refusal(
      400,
      'err.server.group.md_too_large',
      '内容超过10240字节',
      'The text is longer than 10240 bytes.',
    );
  }
  return { content, version: (note?.version ?? 0) + 1, updatedAt: isoTime() };
}

export function noteRecord(note: Note | undefined) {
  if (!note?.content) return { content: '', version: 0, updated_at: null };
  return { content: note.content, version: note.version, updated_at: note.updatedAt };
}
