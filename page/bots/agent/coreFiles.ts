/*
 * Turns raw card and file records into what the file views show, with names, sizes and times
 * already worded. buildFileGroups sorts the entries of a card into groups and toFileContent words
 * one fetched file; both take the size from the same helper, so the list and the open file word it
 * alike.
 */
import { FileHelper } from '@/framework/format/fileSizes';
import { dateFormat } from '@/framework/format/time';
import { finiteNumberOf, textOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';
import { recordsOf } from '@/messages/payload';
import { dateOf, MISSING } from './agentRules';

export interface FileGroup {
  category: 'identity' | 'tools' | 'other' | 'memory';
  files: { name: string; size: string }[];
}

export interface FileContent {
  name: string;
  size: string;
  mtime: string;
  content: string;
}

function sizeOf({ file_size }: JsonObject): string {
  const bytes = finiteNumberOf(file_size);
  return bytes === undefined ? MISSING : FileHelper.formatFileSize(bytes);
}

/** Only those that hold a file. */
export function buildFileGroups(card: JsonObject): FileGroup[] {
  const core = recordsOf(card.core_files);
  const group = (category: FileGroup['category'], entries: JsonObject[]) => ({
    category,
    files: entries.map((entry) => ({ name: textOf(entry.file_name), size: sizeOf(entry) })),
  });
  const identity = core.filter(({ category }) => category === 'identity');
  const tools = core.filter(({ category }) => category === 'tools');
  // Catches core files whose category is missing or unknown, so none is lost. A category that gets
  // a group of its own must be excluded here as well, or its files appear twice.
  const other = core.filter(({ category }) => category !== 'identity' && category !== 'tools');
  return [
    group('identity', identity),
    group('tools', tools),
    group('other', other),
    group('memory', recordsOf(card.memory_files)),
  ].filter(({ files }) => files.length > 0);
}

export function toFileContent(record: JsonObject): FileContent {
  const syncedAt = dateOf(record.last_synced_at);
  return {
    name: textOf(record.file_name),
    size: sizeOf(record),
    mtime: syncedAt ? dateFormat(syncedAt, 'yyyy-MM-dd hh:mm') : MISSING,
    content: textOf(record.content),
  };
}
