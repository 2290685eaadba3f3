/*
 * Reads, checks and builds the list of files that a plugin carries inside its pluginJson.
 * checkAttachments is the gate for JSON from outside, while attachmentsOf trusts the shape of the
 * entries and is what textIn and jsonIn look files up through.
 */
import { isJsonObject, type JsonObject } from '@/imClient/frames';
import type { Content } from './plugins';
import { invalidInput } from './refusals';

/** A file of a plugin: its text is here ("raw"), or its bytes are in the object store ("storage"). */
export interface Attachment {
  path: string;
  content_type: string;
  mime_type?: string;
  raw_content?: string;
  storage_uri?: string;
  content_size?: number;
}

export const SKILL_MD = 'SKILL.md';

/** Whoever unpacks the plugin must stay inside the folder that it chose. */
export function isSafeAttachmentPath(path: unknown): path is string {
  if (typeof path !== 'string') return false;
  const trimmed = path.trim();
  // Refuses a leading slash, a backslash or NUL anywhere, and ".." as a whole segment: "a/../../b"
  // fails, but "notes..md" passes.
  return /^[^/\\\0][^\\\0]*$/.test(trimmed) && !trimmed.split('/').includes('..');
}

export function attachmentsOf({ pluginJson }: Pick<Content, 'pluginJson'>): Attachment[] {
  return Array.isArray(pluginJson.attachments) ? pluginJson.attachments : [];
}

/**
 * A plugin without attachments passes. raw_content may be absent, as it is for a file whose bytes
 * are in the object store, but if present it must be text.
 */
export function checkAttachments(pluginJson: JsonObject): void {
  const { attachments = [] } = pluginJson;
  const isSound = (file: unknown) =>
    isJsonObject(file) && isSafeAttachmentPath(file.path) && ['string', 'undefined'].includes(typeof file.raw_content);
  if (!Array.isArray(attachments) || !attachments.every(isSound))
    throw invalidInput('插件包含不安全的文件路径', 'The plugin holds a file with an unsafe path.');
}

export function textFile(path: string, text: string, mimeType = 'text/markdown'): Attachment {
  // Counts UTF-8 bytes and not characters, so "é" adds 2.
  const size = Buffer.byteLength(text);
  return { path, content_type: 'raw', mime_type: mimeType, raw_content: text, content_size: size };
}

export function textIn(content: Pick<Content, 'pluginJson'>, path: string): string | undefined {
  return attachmentsOf(content).find((file) => file.path === path && file.content_type === 'raw')?.raw_content;
}

/**
 * Text that does not parse gives undefined instead of an exception, so a caller cannot tell broken
 * JSON from a file that is not there.
 */
export function jsonIn(content: Pick<Content, 'pluginJson'>, path: string): unknown {
  try {
    return JSON.parse(textIn(content, path) ?? '');
  } catch {
    return undefined;
  }
}
