import { t } from '@/framework/text/i18n';

export const MAX_ZIP_SIZE = 20 * 1024 * 1024;
export const SKILL_PACKAGE_ACCEPT = '.zip,.skill';

/** What is wrong with a chosen skill package. The service looks into it. */
export function validateZipFile({ name, size }: Pick<File, 'name' | 'size'>): string | undefined {
  if (!/\.(zip|skill)$/i.test(name)) return t('skillMarket.upload.invalidFormat');
  return size > MAX_ZIP_SIZE ? t('skillMarket.upload.fileTooLarge') : undefined;
}
