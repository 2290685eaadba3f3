// The renderer's elements begin to load as soon as they have an address, so the pictures are held back until they have
// been looked at.
import { createRoot } from 'react-dom/client';
import { followPicture, noteFailure } from '@/framework/pictures/examinePicture';
import { FramedPicture, type MeasuredSize } from '@/framework/pictures/FramedPicture';
import type { Refusal } from '@/framework/pictures/Picture';
import { t } from '@/framework/text/i18n';
import { isJsonObject, type JsonObject } from '@/imClient/frames';

/** A transparent dot. Its fragment is the address of the picture for which it stands. */
const DOT = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7#';
/** An address at which every browser shows the words instead. */
const NOTHING = 'data:,';

/** A copy of a sanitised card that loads nothing. An image without an address, or with a refused one, is there for its words. */
export function holdPictures(card: JsonObject): JsonObject {
  return JSON.parse(JSON.stringify(card), function (this: JsonObject, key: string, value: unknown) {
    if (isJsonObject(value) && value.type === 'Image' && value.altText) return { url: DOT, ...value };
    const isPicture =
      key === 'iconUrl' || key === 'backgroundImage' || (key === 'url' && !/^Action/.test(`${this.type}`));
    return isPicture && typeof value === 'string' && /^(?:https|data):/.test(value) ? DOT + value : value;
  });
}

/** What a picture belongs to. */
interface Owner {
  draw(src: string): void;
  /** Takes in a frame that draws the picture. */
  add(frame: HTMLElement): void;
  /** How the picture lies in that frame, as CSS. */
  look: string;
  onMeasured?(size: MeasuredSize): void;
  /** Lets words stand in. Answers how to take that back. */
  refuse?(): () => void;
}

/** Gives a drawing its pictures. What the page must not draw is left to frames. Answers how to take them away. */
export function showPictures(drawing: HTMLElement): () => void {
  const showing = new AbortController();
  const { signal } = showing;

  function show(address: string, owner: Owner) {
    if (!address) {
      owner.refuse?.();
      return;
    }
    let takeBack: (() => void) | undefined;
    signal.addEventListener('abort', () => takeBack?.());
    let kind: string;
    followPicture(address, signal, (picture) => {
      if (picture.kind === kind) return;
      kind = picture.kind;
      // What was put there before makes way.
      takeBack?.();
      takeBack = undefined;
      if ('src' in picture) owner.draw(picture.src);
      else if (kind !== 'hidden' && kind !== 'vector') takeBack = owner.refuse?.();
      else takeBack = addFrame(address, owner, (refusal) => noteFailure(address, picture, refusal));
    });
  }

  for (const image of drawing.querySelectorAll<HTMLImageElement>(`img[src^="${DOT}"]`)) {
    show(image.src.slice(DOT.length), ownerOfImage(image));
  }
  for (const element of drawing.querySelectorAll<HTMLElement>('[style*="url("]')) {
    const { backgroundImage } = element.style;
    const address = backgroundImage.slice(backgroundImage.indexOf(DOT) + DOT.length, -2);
    if (backgroundImage.includes(DOT)) show(address, ownerOfGround(element, address));
  }
  return () => showing.abort();
}

/** Answers how to take the frame away. */
function addFrame(
  address: string,
  { look, add, onMeasured = () => {} }: Owner,
  onError: (refusal?: Refusal) => void,
): () => void {
  const place = document.createElement('span');
  place.className = 'vz-interactive-card-frame';
  place.inert = true;
  const root = createRoot(place);
  root.render(<FramedPicture src={address} alt="" look={look} onError={onError} onMeasured={onMeasured} />);
  add(place);
  return () => {
    root.unmount();
    place.remove();
  };
}

/** The element stays under the frame. It has the size, the name and the clicks. */
function ownerOfImage(image: HTMLImageElement): Owner {
  const { border, borderRadius, objectFit, zIndex } = image.style;
  return {
    look: `object-fit:${objectFit || 'fill'}`,
    draw: (src) => {
      image.src = src;
    },
    add(frame) {
      Object.assign(frame.style, { border, borderRadius, zIndex });
      image.after(frame);
    },
    onMeasured({ width, height, isElastic }) {
      const size = isElastic ? `viewBox="0 0 ${width} ${height}"` : `width="${width}" height="${height}"`;
      image.src = `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" ${size}/>`)}`;
    },
    refuse() {
      const { parentElement: button } = image;
      if (image.role === 'presentation' && button) {
        const { className, childNodes } = button;
        const parts = [...childNodes];
        // An icon has its button's title beside it, or makes way for it.
        image.dispatchEvent(new Event('error'));
        image.remove();
        return () => {
          button.className = className;
          button.replaceChildren(...parts);
        };
      }
      const { alt, src, onerror } = image;
      const look = image.style.cssText;
      image.alt ||= t('base.message.digest.image');
      // The words take the room that they need, and the renderer would take them away.
      image.removeAttribute('style');
      image.onerror = null;
      image.src = NOTHING;
      return () => {
        image.style.cssText = look;
        Object.assign(image, { alt, src, onerror });
      };
    },
  };
}

function ownerOfGround(element: HTMLElement, address: string): Owner {
  const {
    backgroundPositionX: x,
    backgroundPositionY: y,
    backgroundSize: size,
    backgroundRepeat: repeat,
  } = element.style;
  return {
    // Out of view itself, with its like behind it
    look: `object-position:-100vw;background:url("${address}") ${x || 0} ${y || 0}/${size || 'auto'} ${repeat}`,
    draw: (src) => {
      element.style.backgroundImage = `url("${src}")`;
    },
    add: (frame) => element.prepend(frame),
  };
}
