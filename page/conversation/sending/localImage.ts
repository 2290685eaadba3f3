import { canBeRead } from '@/im/upload/upload';

/** Empty when the file cannot be read. */
export function readImagePreview(file: File): Promise<string> {
  return new Promise((resolve) => {
    const reader = new FileReader();
    reader.onloadend = () => resolve(typeof reader.result === 'string' ? reader.result : '');
    reader.readAsDataURL(file);
  });
}

/** A file that can't be read at all counts as what it is called. */
export async function isDrawable(file: File): Promise<boolean> {
  return (await readLocalImageSize(file)) !== undefined || !(await canBeRead(file));
}

/** None when this browser cannot decode the picture. */
export function readLocalImageSize(file: File): Promise<{ width: number; height: number } | undefined> {
  return new Promise((resolve) => {
    const image = new Image();
    image.onload = image.onerror = () => {
      const { naturalWidth: width, naturalHeight: height } = image;
      URL.revokeObjectURL(image.src);
      resolve(width > 0 && height > 0 ? { width, height } : undefined);
    };
    // By this type no SVG is drawn, which could take any time.
    image.src = URL.createObjectURL(new Blob([file], { type: 'image/png' }));
  });
}
