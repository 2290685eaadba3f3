const KB = 1024;
const MB = 1024 * KB;
const GB = 1024 * MB;

/** In lower case, without the dot. The name wins over the field, which the sender may have left out or got wrong. */
export function getExtension(extension = '', name = ''): string {
  const dot = name.lastIndexOf('.');
  return (dot > 0 && dot < name.length - 1 ? name.slice(dot + 1) : extension).toLowerCase();
}

/** The size of an attachment: `512 B`, `1.5 KB`, `18.4 MB`. */
export function formatFileSize(bytes: number): string {
  if (!(bytes > 0)) return '0 B';
  if (bytes < KB) return `${bytes} B`;
  if (bytes < MB) return `${(bytes / KB).toFixed(1)} KB`;
  if (bytes < GB) return `${(bytes / MB).toFixed(1)} MB`;
  return `${(bytes / GB).toFixed(1)} GB`;
}
