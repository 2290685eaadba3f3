import { parseForeignJson } from '@/imClient/foreignJson';
import type { PluginAttachment, PluginPackage } from '../records/plugins';

/** The text of a package's file, if it lies in the package itself. */
export function rawAttachment(content: PluginPackage | undefined, path: string): string | undefined {
  return content?.attachments?.find((file) => file.path === path && file.content_type === 'raw')?.raw_content;
}

/** Undefined also for a file that isn't valid JSON. */
export function jsonAttachment(content: PluginPackage | undefined, path: string): unknown {
  try {
    return parseForeignJson(rawAttachment(content, path) ?? '');
  } catch {
    return undefined;
  }
}

export function rawAtt(path: string, text: string): PluginAttachment {
  return { path, content_type: 'raw', mime_type: 'application/json', raw_content: text };
}

/** Whether a stored file may be sent back under its path. A path could lead out of the folder it is unpacked to. */
export function isSafeAttachmentPath(path: unknown): path is string {
  if (typeof path !== 'string') return false;
  const trimmed = path.trim();
  return trimmed !== '' && !/^\/|[\\\0]/.test(trimmed) && !trimmed.split('/').includes('..');
}
