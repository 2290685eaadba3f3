import { posix } from 'node:path';
import { readFrontMatter } from '@shared/frontMatter';
import { Refusal } from '../../domain/Refusal';
import { isSafeAttachmentPath, SKILL_MD, textFile } from '../attachments';
import type { Content } from '../plugins';
import { readZipDirectory, unpack, type ZipEntry } from './zipDirectory';

const MAX_ENTRIES = 1000;
const MAX_UNPACKED_BYTES = 100 * 1024 * 1024;
const MAX_SKILL_MD_BYTES = 1024 * 1024;
const MAX_NAME_LENGTH = 64;

export interface ParsedSkill {
  name: string;
  description: string;
  tags: string[];
  /** Only if the package states one. */
  version?: string;
  skillMd: string;
  /** The paths beside SKILL.md, without the folder that holds everything. */
  files: string[];
}

export interface StoredPackage {
  key: string;
  fileName: string;
  size: number;
  hash: string;
}

/** Reads SKILL.md and judges the rest by the archive's directory. Throws a `Refusal` that says what is wrong. */
export function parseSkillPackage(zip: Buffer): ParsedSkill {
  const entries = listFiles(zip);
  const root = rootOf(entries);
  const entry = entries.find(({ path }) => path === root + SKILL_MD);
  if (!entry) throw fault('skill_md_missing', '压缩包中没有 SKILL.md', 'The package holds no SKILL.md.');

  const skillMd = readText(zip, entry);
  const { fields } = readFrontMatter(skillMd);
  const valuesOf = (name: string) =>
    [fields.findLast(({ key, isNested }) => key === name && !isNested)?.value ?? []].flat();
  const textOf = (name: string) => valuesOf(name).join(', ');
  const name = textOf('name');
  if (!name) throw fault('name_missing', 'SKILL.md 缺少 name', 'SKILL.md states no name.');
  if (name.length > MAX_NAME_LENGTH) throw fault('name_too_long', 'name 过长', 'The name in SKILL.md is too long.');
  return {
    name,
    description: textOf('description'),
    tags: valuesOf('tags')
      .flatMap((tags) => tags.split(',').map((tag) => tag.trim()))
      .filter(Boolean),
    version: textOf('version') || undefined,
    skillMd,
    files: entries.filter((other) => other !== entry).map(({ path }) => path.slice(root.length)),
  };
}

function listFiles(zip: Buffer): ZipEntry[] {
  const entries = orFault(() => readZipDirectory(zip));
  if (entries.length > MAX_ENTRIES)
    throw fault('too_many_entries', '压缩包中的文件过多', 'The package holds too many files.');
  // Some systems add a folder of their own notes beside the files.
  const files = entries.filter(({ path }) => !path.endsWith('/') && !path.startsWith('__MACOSX/'));
  // Of two with one name, a reviewer would read the first, and whoever unpacks them keep the last.
  const isDoubled = new Set(files.map(({ path }) => posix.normalize(path))).size < files.length;
  if (isDoubled || !entries.every(isSafe))
    throw fault('unsafe_path', '压缩包中有不安全的路径', 'The package holds an unsafe path.');
  if (entries.reduce((sum, { size }) => sum + size, 0) > MAX_UNPACKED_BYTES)
    throw fault('too_large', '压缩包解压后过大', 'The package is too large when unpacked.');
  return files;
}

/** A path that begins with a drive would leave the folder on Windows. */
const isSafe = ({ path, isLink }: ZipEntry) => isSafeAttachmentPath(path) && !/^\s*[a-z]:/i.test(path) && !isLink;

/** The one folder that holds everything, with its closing slash; else nothing. */
function rootOf([first, ...others]: ZipEntry[]): string {
  const folder = /^[^/]+\//.exec(first?.path ?? '')?.[0] ?? '';
  return others.every(({ path }) => path.startsWith(folder)) ? folder : '';
}

const readText = (zip: Buffer, entry: ZipEntry) =>
  orFault(() => new TextDecoder().decode(unpack(zip, entry, MAX_SKILL_MD_BYTES)));

function orFault<Result>(read: () => Result): Result {
  try {
    return read();
  } catch {
    throw fault('invalid_archive', '无法读取压缩包', 'The package can’t be read.');
  }
}

function fault(code: string, chinese: string, english: string): Refusal {
  return new Refusal(400, code, chinese, english);
}

/** The form in which a skill is kept: its SKILL.md to read, and its package to download. */
export function skillContent(
  { name, skillMd, files }: ParsedSkill,
  { key, fileName, size, hash }: StoredPackage,
  { displayName, description, tags }: { displayName: string; description: string; tags: string[] },
): Content {
  const reference = { zip_object_key: key, file_name: fileName, file_size: size, file_sha256: hash, files };
  return {
    manifestJson: {
      $schema: 'crewhall-plugin-manifest-2.0.json',
      plugin_name: displayName,
      plugin_type: 'skill',
      name,
      description,
      labels: tags,
      examples: [],
    },
    pluginJson: {
      $schema: 'crewhall-plugin-package-2.0.json',
      attachments: [
        textFile(SKILL_MD, skillMd),
        textFile('skill/ref.json', JSON.stringify(reference), 'application/json'),
        {
          path: 'skill/package.zip',
          content_type: 'storage',
          mime_type: 'application/zip',
          storage_uri: key,
          content_size: size,
        },
      ],
    },
    relations: [],
  };
}
