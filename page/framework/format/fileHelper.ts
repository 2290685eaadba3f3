const KB = 1024;
const MB = 1024 * KB;
const GB = 1024 * MB;

export const FileHelper = {
  /** With two decimals: `512 B`, `1.50 KB`, `2.50 M`, `1.25G`. */
  getFileSizeFormat(bytes: number): string {
    if (bytes < KB) return `${bytes} B`;
    if (bytes < MB) return `${(bytes / KB).toFixed(2)} KB`;
    if (bytes < GB) return `${(bytes / MB).toFixed(2)} M`;
    return `${(bytes / GB).toFixed(2)}G`;
  },

  /** The compact form, which ends at megabytes: `512B`, `1.5KB`, `5120.0MB`. */
  formatFileSize(bytes: number): string {
    if (bytes < KB) return `${bytes}B`;
    if (bytes < MB) return `${(bytes / KB).toFixed(1)}KB`;
    return `${(bytes / MB).toFixed(1)}MB`;
  },
};
