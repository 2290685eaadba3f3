// The renderer's elements begin to load as soon as they have an address, so the pictures are held back until they have
// been looked at.
import { createRoot } from 'react-dom/client';
import { examinePicture } from '@/framework/pictures/examinePicture';
import { FramedPicture } from '@/framework/pictures/FramedPicture';
import type { JsonObject } from '@/imClient/frames';

/** A transparent dot. Its fragment is the address of the picture for which it stands. */
const DOT = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7#';

/** A copy of a sanitised card that loads nothing. */
export function holdPictures(card: JsonObject): JsonObject {
  return JSON.parse(JSON.stringify(card), function (this: JsonObject, key: string, value: unknown) {
    const isPicture =
      key === 'iconUrl' || key === 'backgroundImage' || (key === 'url' && !/^Action/.test(`${this.type}`));
    return isPicture && typeof value === 'string' && value.startsWith('https:') ? DOT + value : value;
  });
}

/** Gives a drawing its pictures, except those that the page must not draw. Answers how to take them away. */
export function showPictures(drawing: HTMLElement): () => void {
  const showing = new AbortController();
  const { signal } = showing;

  async function show(image: HTMLImageElement, address: string) {
    const picture = await examinePicture(address, signal);
    if ('src' in picture) image.src = picture.src;
    if (picture.kind !== 'hidden' || signal.aborted) return;
    const place = document.createElement('span');
    const root = createRoot(place);
    const end = () => root.unmount();
    signal.addEventListener('abort', end);
    root.render(<FramedPicture src={address} alt={image.alt} onError={end} />);
    image.replaceWith(place);
  }

  for (const image of drawing.querySelectorAll<HTMLImageElement>(`img[src^="${DOT}"]`)) {
    void show(image, image.src.slice(DOT.length));
  }
  for (const element of drawing.querySelectorAll<HTMLElement>('[style*="url("]')) {
    const { backgroundImage } = element.style;
    const address = backgroundImage.slice(backgroundImage.indexOf(DOT) + DOT.length, -2);
    if (!backgroundImage.includes(DOT)) continue;
    void examinePicture(address, signal).then((picture) => {
      if ('src' in picture) element.style.backgroundImage = `url("${picture.src}")`;
    });
  }
  return () => showing.abort();
}
