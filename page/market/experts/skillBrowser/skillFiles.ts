import { inflateCapped, readZipDirectory, type ZipEntry } from '@/framework/format/zipArchive';
import { decodeText } from '@/preview/decodeText';
import { stripFrontmatter } from '../../rules/frontmatter';

/** What the viewer shows of one file. */
export type SkillFilePreview =
  | { kind: 'markdown' | 'text'; text: string }
  /** In place of what can't be shown. */
  | { kind: 'notice'; reason: 'skillFileTooLarge' | 'skillFileBinary' | 'loadError' };

export interface SkillFile {
  path: string;
  /** Unpacks the file only now. */
  preview(): SkillFilePreview;
}

const MAX_PACKAGE_ENTRIES = 500;
const MAX_PREVIEW_BYTES = 512 * 1024;
const BINARY_SCAN_BYTES = 8000;

/** The files of a skill's package, its SKILL.md first. Fails for an archive that is none, or has too many files. */
export function readSkillPackage(archive: Uint8Array): SkillFile[] {
  const entries = readZipDirectory(archive, MAX_PACKAGE_ENTRIES);
  return [...new Map(entries.map((entry) => [entry.path, entry])).values()]
    .sort((a, b) => Number(isReadme(b.path)) - Number(isReadme(a.path)) || a.path.localeCompare(b.path))
    .map((entry) => ({ path: entry.path, preview: () => previewOf(archive, entry) }));
}

const isReadme = (path: string) => /(^|\/)skill\.md$/i.test(path);

function previewOf(archive: Uint8Array, entry: ZipEntry): SkillFilePreview {
  try {
    const content = inflateCapped(archive, entry, MAX_PREVIEW_BYTES);
    if (!content) return { kind: 'notice', reason: 'skillFileTooLarge' };
    if (content.subarray(0, BINARY_SCAN_BYTES).includes(0)) return { kind: 'notice', reason: 'skillFileBinary' };
    const text = decodeText(content);
    return /\.(md|markdown)$/i.test(entry.path) ? toMarkdown(text) : { kind: 'text', text };
  } catch {
    return { kind: 'notice', reason: 'loadError' };
  }
}

/** A skill of which there is only the SKILL.md. */
export function readmeAsFile(text: string): SkillFile {
  return { path: 'SKILL.md', preview: () => toMarkdown(text) };
}

const toMarkdown = (text: string): SkillFilePreview => ({ kind: 'markdown', text: stripFrontmatter(text).trim() });
