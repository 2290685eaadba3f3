// A few kilobytes of a picture can take minutes and gigabytes to draw, and neither its address nor its type tells. So
// a stranger's picture is fetched and looked at before an element of the page gets it.
import { readBounded, TooLargeError } from '../rest/readBounded';
import { isAnswered, tellsOfAwayHost } from './awayHost';
import { isMoving } from './isMoving';
import { MAX_MOVING_PIXELS, MAX_PIXELS } from './pictureLimits';
import { isPlainVector, isVector } from './plainVector';

const MAX_BYTES = 100 * 1024 ** 2;
/** Of a text, after blanks. No bitmap begins so. */
const MARKUP_START = /^\s*</;
const START_BYTES = 256;

export type Examined =
  /** An element can draw it from this address, which holds so many bytes if it was made here. */
  | { kind: 'bitmap' | 'plain-vector'; src: string; held?: number }
  /** Its host lets nobody look at it. Only a frame may draw it. */
  | { kind: 'hidden' }
  /** One that is away didn't arrive, and another look may find it. Of an unclear one, only an element has said so. */
  | { kind: 'vector' | 'too-large' | 'broken' | 'away'; isUnclear?: boolean };

/** The address in the answer is good until the signal. */
export async function lookAtPicture(address: string, until: AbortSignal): Promise<Examined> {
  let bytes: Uint8Array<ArrayBuffer>;
  let answer: Response | undefined;
  let isThere = false;
  const isHere = /^(?:blob|data):/.test(address);
  // What lies elsewhere could be another picture when the element asks for it, and would be downloaded twice.
  let isLasting = isHere;
  try {
    // An element's pictures too let the page's other requests go first.
    bytes = await readBounded(address, MAX_BYTES, { signal: until, priority: 'low' }, async (url, init) => {
      answer = await fetch(url, init).catch(async (failure) => {
        isThere = await isAnswered(url, until);
        if (!isThere) throw failure;
        // What an element has loaded before may lie in the cache without the leave to read it.
        return fetch(url, { ...init, cache: 'reload' });
      });
      isLasting ||= URL.parse(answer.url)?.origin === location.origin;
      // For an element a picture counts, whatever the status that it comes with.
      return new Response(answer.body, { headers: answer.headers });
    });
  } catch (failure) {
    if (failure instanceof TooLargeError) return { kind: 'too-large' };
    if (isHere) return { kind: 'broken' };
    // Whoever has begun to answer lets us read.
    return { kind: isThere && !answer ? 'hidden' : 'away' };
  }

  const isMarkup = MARKUP_START.test(decode(bytes.subarray(0, START_BYTES)));
  // By the type of one bitmap the browser takes every kind of them, and no SVG.
  const own = URL.createObjectURL(new Blob([bytes], { type: isMarkup ? 'image/svg+xml' : 'image/png' }));
  const kind = isMarkup ? kindOfMarkup(decode(bytes)) : await kindOfBitmap(own, bytes);
  const isDrawable = kind === 'bitmap' || kind === 'plain-vector';
  if (isDrawable && !isLasting && !until.aborted) {
    until.addEventListener('abort', () => URL.revokeObjectURL(own));
    return { kind, src: own, held: bytes.length };
  }
  URL.revokeObjectURL(own);
  if (isDrawable) return { kind, src: address };
  return { kind: kind === 'broken' && answer && tellsOfAwayHost(answer) ? 'away' : kind };
}

const decode = (bytes: Uint8Array) => new TextDecoder().decode(bytes);

function kindOfMarkup(source: string) {
  if (isPlainVector(source)) return 'plain-vector';
  return isVector(source) ? 'vector' : 'broken';
}

async function kindOfBitmap(address: string, bytes: Uint8Array) {
  const pixels = await countPixels(address);
  if (pixels > MAX_PIXELS) return 'too-large';
  if (pixels > MAX_MOVING_PIXELS && isMoving(bytes)) return 'too-large';
  return pixels > 0 ? 'bitmap' : 'broken';
}

/** The browser reads only a bitmap's head before it is drawn. */
function countPixels(address: string): Promise<number> {
  return new Promise((resolve) => {
    const image = new Image();
    image.onload = () => resolve(image.naturalWidth * image.naturalHeight);
    image.onerror = () => resolve(0);
    image.src = address;
  });
}
