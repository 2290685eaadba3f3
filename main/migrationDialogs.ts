/*
 * Holds the titles and messages of the migration dialogs in Chinese and English, and returns the
 * pair for one kind and locale. The texts come from functions of the two profile paths, called on
 * each request, so they name the folders and the breadcrumb as they are at that moment.
 */
import { localized } from './localized';
import { actualBreadcrumbFile } from './migration/breadcrumb';

/**
 * A migration plan can be passed as it is, since it has both paths.
 */
interface Directories {
  oldDir: string;
  newDir: string;
}

type Copy = [title: string, message: string];

/**
 * `satisfies` makes each entry supply both languages but keeps the exact keys. With a
 * `Record<string, ...>` annotation instead, `MigrationDialogKind` would widen to `string`, and a
 * misspelt kind would compile.
 */
const MIGRATION_DIALOGS = {
  lock: () => ({
    zh: [
      '穗澜 无法启动（数据迁移中）',
      '另一个实例正在运行（可能是旧版 Pelmark 尚未退出，或迁移正在进行）。请退出旧应用后重新启动。',
    ],
    en: [
      'Suilan cannot start (data migration in progress)',
      'Another instance is running (the old Pelmark app may not have quit, or a migration is in progress). Quit the old app and start again.',
    ],
  }),
  failed: () => ({
    zh: [
      '穗澜 数据迁移未完成',
      '本次启动继续使用旧版数据（Pelmark），下次启动会自动重试。若持续失败，请检查磁盘空间后重试。',
    ],
    en: [
      'Suilan data migration incomplete',
      'This session continues on the legacy data (Pelmark); the next launch will retry automatically. If it keeps failing, check your disk space.',
    ],
  }),
  skipped: () => ({
    zh: [
      '穗澜 数据迁移已跳过',
      '目标目录（穗澜）出现了不属于迁移的数据，本次启动继续使用旧版数据（Pelmark），两个数据目录均保留。',
    ],
    en: [
      'Suilan data migration skipped',
      'The destination folder (Suilan) contains data the migration does not own. This session continues on the legacy data (Pelmark); both folders are kept.',
    ],
  }),
  'plan-failed': () => ({
    zh: ['穗澜 数据迁移暂缓', '数据迁移准备失败，本次继续使用旧版数据（Pelmark），下次启动会自动重试。'],
    en: [
      'Suilan data migration deferred',
      'Migration preparation failed; this session continues on the legacy data (Pelmark) and the next launch will retry.',
    ],
  }),
  'retry-exhausted': ({ oldDir }) => {
    // Asked for now, because the breadcrumb can be inside the former profile or, where that can't
    // be written, beside it; deleting the other path would leave the count in place.
    const file = actualBreadcrumbFile(oldDir);
    return {
      zh: [
        '穗澜 数据迁移已暂停',
        `数据迁移多次失败，已暂停自动重试。本次继续使用旧版数据（Pelmark）。如需重新尝试，请删除 ${file} 后重启。`,
      ],
      en: [
        'Suilan data migration paused',
        `The migration failed repeatedly and automatic retries are paused. This session continues on the legacy data (Pelmark). To retry, delete ${file} and restart.`,
      ],
    };
  },
  // Removing either folder ends the conflict: without the new one the next plan can be `migrate`,
  // without the former one it is `none`. The notice for this state has another key,
  // `destination-occupied`.
  occupied: ({ oldDir, newDir }) => ({
    zh: [
      '穗澜 数据迁移未执行',
      `目标目录（${newDir}）已存在其他数据，为避免覆盖，迁移未执行。本次继续使用旧版数据（${oldDir}），两个目录均保留。如需迁移，请先备份并移除其中一个目录。`,
    ],
    en: [
      'Suilan data migration not performed',
      `The destination folder (${newDir}) already contains other data, so the migration was not performed to avoid overwriting it. This session continues on the legacy data (${oldDir}); both folders are kept. To migrate, back up and remove one of them first.`,
    ],
  }),
  'destination-unreadable': ({ oldDir, newDir }) => ({
    zh: [
      '穗澜 数据迁移暂缓（目标不可访问）',
      `目标目录（${newDir}）无法访问，无法确认迁移状态，本次继续使用旧版数据（${oldDir}）。请检查目录权限后重启。`,
    ],
    en: [
      'Suilan data migration deferred (destination unreadable)',
      `The destination folder (${newDir}) cannot be inspected, so the migration state cannot be confirmed. This session continues on the legacy data (${oldDir}). Check the folder permissions and restart.`,
    ],
  }),
} satisfies Record<string, (directories: Directories) => { zh: Copy; en: Copy }>;

export type MigrationDialogKind = keyof typeof MIGRATION_DIALOGS;

export function migrationDialogCopy(kind: MigrationDialogKind, locale: string, directories: Directories): Copy {
  return localized(locale, MIGRATION_DIALOGS[kind](directories));
}
