import { FileHelper } from '@/framework/format/fileSizes';
import { getExtension } from '@/framework/format/files';
import { t } from '@/framework/text/i18n';
import { normalizeExtension } from '../service/requestBodies';
import type { SearchFile } from '../service/searchRecords';

/** `1000B`, `1.5KB`, `2MB`. */
export function compactFileSize(bytes = 0): string {
  return FileHelper.formatFileSize(Math.round(bytes)).replace('.0', '');
}

export function fileNameOf(file: SearchFile | undefined): string {
  return file?.name || t('base.conversation.file.unknown');
}

export function fileExtensionOf(file: SearchFile | undefined): string {
  return normalizeExtension(file?.extension ?? '') || getExtension('', file?.name);
}

export function withoutExtension(name: string): string {
  return getExtension('', name) ? name.slice(0, name.lastIndexOf('.')) : name;
}
