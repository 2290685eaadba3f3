type Named = Pick<File, 'name' | 'type'>;

const DRAWN_TYPES = /^image\/(?:a?png|p?jpe?g|gif|webp|avif|(?:x-ms-)?bmp|x-icon)$/i;

/**
 * A picture that the page can draw. Photos of a phone (HEIC), scans (TIFF) and drawings (SVG) are files like any other:
 * no text could be sent along with them. A name without a dot counts whole, as the clipboard sometimes names a picture
 * by its kind.
 */
export function isImageFile({ name, type }: Named): boolean {
  return DRAWN_TYPES.test(type) || /(^|\.)(jpe?g|png|gif|webp|bmp)$/i.test(name);
}

export function isVideoFile({ name, type }: Named): boolean {
  return /^video\//i.test(type) || /(^|\.)(mp4|avi|mov|mkv|webm)$/i.test(name);
}
