// Sizes come in several forms, of which new code takes the first.

const KB = 1024;
const MB = 1024 * KB;
const GB = 1024 * MB;

/** For whatever is sent, received or previewed: `512 B`, `1.5 KB`, `18.4 MB`. */
export function formatFileSize(bytes: number): string {
  if (!(bytes > 0)) return '0 B';
  if (bytes < KB) return `${bytes} B`;
  if (bytes < MB) return `${(bytes / KB).toFixed(1)} KB`;
  if (bytes < GB) return `${(bytes / MB).toFixed(1)} MB`;
  return `${(bytes / GB).toFixed(1)} GB`;
}

export const FileHelper = {
  /** For the files of the classic search: `512 B`, `1.50 KB`, `2.50 M`, `1.25G`. */
  getFileSizeFormat(bytes: number): string {
    if (bytes < KB) return `${bytes} B`;
    if (bytes < MB) return `${(bytes / KB).toFixed(2)} KB`;
    if (bytes < GB) return `${(bytes / MB).toFixed(2)} M`;
    return `${(bytes / GB).toFixed(2)}G`;
  },

  /** For an agent's files and the results of a search, without blanks: `512B`, `1.5KB`, `5120.0MB`. */
  formatFileSize(bytes: number): string {
    if (bytes < KB) return `${bytes}B`;
    if (bytes < MB) return `${(bytes / KB).toFixed(1)}KB`;
    return `${(bytes / MB).toFixed(1)}MB`;
  },
};
