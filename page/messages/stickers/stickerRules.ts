import type { StickerUploadLimits } from '@/framework/config/remoteValues';
import { t } from '@/framework/text/i18n';
import { textOf } from '@/imClient/contents';

const BITMAP_STICKER_FORMATS = ['gif', 'png', 'jpg', 'jpeg', 'webp'];

/** Every other format is an animation. The service may know none, and give null. */
export function isBitmapStickerFormat(format: unknown): boolean {
  return BITMAP_STICKER_FORMATS.includes(textOf(format).toLowerCase());
}

/** Why the file can't become a sticker, as far as its name and size tell. */
export function refusalOfStickerFile(
  { name, size }: Pick<File, 'name' | 'size'>,
  { allowedFormats, maxSizeKB }: StickerUploadLimits,
): string | undefined {
  if (!allowedFormats.includes(getStickerFileExtension(name))) {
    return t('base.sticker.formatUnsupported', { values: { formats: formatAllowedFormatsList(allowedFormats) } });
  }
  if (size > maxSizeKB * 1024)
    return t('base.sticker.tooLarge', { values: { size: formatStickerSizeLimit(maxSizeKB) } });
  return undefined;
}

function getStickerFileExtension(fileName: string): string {
  return /\.[^.]+$/.exec(fileName)?.[0].toLowerCase() ?? '';
}

function formatStickerSizeLimit(sizeKB: number): string {
  return sizeKB % 1024 === 0 ? `${sizeKB / 1024}MB` : `${sizeKB}KB`;
}

function formatAllowedFormatsList(formats: readonly string[]): string {
  return formats.map((format) => format.replace(/^\./, '')).join(', ');
}
