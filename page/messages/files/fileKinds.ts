/**
 * Sorts file extensions into families by turning this table around once, when the module loads.
 */
const FAMILIES = {
  pdf: ['pdf'],
  doc: ['doc', 'docx'],
  sheet: ['xls', 'xlsx'],
  slide: ['ppt', 'pptx'],
  archive: ['zip', 'rar', '7z', 'tar', 'gz'],
  audio: ['mp3', 'wav', 'flac', 'aac'],
  video: ['mp4', 'avi', 'mov', 'mkv'],
  image: ['png', 'jpg', 'jpeg', 'gif', 'bmp', 'webp'],
  text: ['txt', 'md'],
};

export type FileTone = keyof typeof FAMILIES | 'default';

/**
 * A Map has no inherited keys, so "constructor" ends at 'default' like any other extension that
 * isn't listed, and so does "PDF".
 */
const TONES = new Map<string, FileTone>(
  Object.entries(FAMILIES).flatMap(([tone, extensions]) => extensions.map((each) => [each, tone as FileTone])),
);

/** The family of an extension in lower case. */
export function getFileIconTone(extension: string): FileTone {
  return TONES.get(extension) ?? 'default';
}
