const KNOWN_FILE_TYPES = new Set(
  [
    'pdf doc docx xls xlsx ppt pptx txt md csv',
    'png jpg jpeg gif webp svg bmp',
    'mp4 mov avi mkv mp3 wav flac aac',
    'zip rar 7z tar gz',
    'json jsonl xml html yml yaml',
  ].flatMap((family) => family.split(' ')),
);

/** Usage analytics learns a known extension or "other", never a part of a file's name. */
export function clampFileType(extension: string): string {
  const type = extension.trim().toLowerCase();
  return type === '' || KNOWN_FILE_TYPES.has(type) ? type : 'other';
}

export function classifyDownloadFileType(name: string): string {
  const dot = name.lastIndexOf('.');
  return dot > 0 ? clampFileType(name.slice(dot + 1)) : '';
}
