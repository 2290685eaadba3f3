const AVATAR_FILE_SIZE_LIMIT_BYTES = 5 * 1024 * 1024;

export function isAvatarFileTooLarge(file: File | undefined): boolean {
  return file !== undefined && file.size > AVATAR_FILE_SIZE_LIMIT_BYTES;
}

/** A GIF is uploaded as it is, because cropping would keep only its first frame. */
export function isGifImageFile(file: File | undefined): boolean {
  if (!file) return false;
  return file.type ? file.type.toLowerCase() === 'image/gif' : /\.gif$/i.test(file.name);
}

export async function canvasToPngFile(canvas: Pick<HTMLCanvasElement, 'toBlob'>, name: string): Promise<File> {
  const type = 'image/png';
  const image = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type));
  if (!image) throw new Error('Failed to process image');
  return new File([image], name, { type });
}
