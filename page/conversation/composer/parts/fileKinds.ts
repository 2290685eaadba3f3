type Named = Pick<File, 'name' | 'type'>;

/** A name without a dot counts whole, as the clipboard sometimes names a picture by its kind alone. */
export function isImageFile({ name, type }: Named): boolean {
  return /^image\//i.test(type) || /(^|\.)(jpe?g|png|gif|webp|bmp|svg)$/i.test(name);
}

export function isVideoFile({ name, type }: Named): boolean {
  return /^video\//i.test(type) || /(^|\.)(mp4|avi|mov|mkv|webm)$/i.test(name);
}
