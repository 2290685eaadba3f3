const KIB = 1024;
const MIB = 1024 * KIB;

/** In bytes. A size equal to a limit is within it. */
export const FILE_SIZE_THRESHOLD = {
  HIGHLIGHT: 200 * KIB,
  MARKDOWN_PREVIEW: 500 * KIB,
  /** Of whatever the page reads whole: texts and workbooks. */
  CONTENT: 20 * MIB,
  /** Of pictures and PDFs. */
  MEDIA: 100 * MIB,
} as const;

/** A browser scrolls through 2 ** 25 pixels of the screen at most, and four of those may make one of the page. */
export const MAX_SCROLL_HEIGHT = 8_000_000;

export type RenderMode = 'highlight' | 'plain' | 'too-large';

/** An unknown size is not too large: the download will tell. */
export function isFileTooLarge(size = 0, limit: number = FILE_SIZE_THRESHOLD.CONTENT): boolean {
  return size > limit;
}

export function getRenderMode(size: number): RenderMode {
  if (isFileTooLarge(size)) return 'too-large';
  return size > FILE_SIZE_THRESHOLD.HIGHLIGHT ? 'plain' : 'highlight';
}
