import { examinePicture } from '@/framework/pictures/examinePicture';
import { type Bytes, readBounded } from '@/framework/rest/readBounded';
import type { JsonObject } from '@/imClient/frames';
import { recordOf, recordsOf } from '../payload';
import { isTooCostlyToPlay } from './animationCost';

const GZIP_SIGNATURE = 0x1f8b;
/** A sticker loads for everybody who scrolls past it, and a few kilobytes can unpack to gigabytes. */
const MAX_BYTES = 8 * 1024 * 1024;

/** The animation at a stranger's address, plain or packed. Rejects for a file that is none. */
export async function fetchAnimation(url: string, signal: AbortSignal): Promise<JsonObject> {
  const file = await readBounded(url, MAX_BYTES, { credentials: 'omit', signal });
  const isPacked = new DataView(file.buffer).getUint16(0) === GZIP_SIGNATURE;
  const json = new TextDecoder().decode(isPacked ? await unpack(file) : file);
  const animation = recordOf(JSON.parse(json, keepOutOfPage));
  if (!Array.isArray(animation.layers)) throw new Error('The file is no animation');
  if (isTooCostlyToPlay(animation)) throw new Error('The animation draws too much');
  await Promise.all(recordsOf(animation.assets).map((asset) => admitPicture(asset, signal)));
  return animation;
}

/** A picture inside the animation is a stranger's like any other. */
async function admitPicture(asset: JsonObject, signal: AbortSignal): Promise<void> {
  if (typeof asset.p !== 'string') return;
  const picture = await examinePicture(asset.e ? asset.p : `${asset.u ?? ''}${asset.p}`, signal);
  Object.assign(asset, { u: '', p: picture.kind === 'bitmap' ? picture.src : '', e: 1 });
}

function unpack(file: Bytes): Promise<Bytes> {
  const unpacked = new Blob([file]).stream().pipeThrough(new DecompressionStream('gzip'));
  return readBounded('', MAX_BYTES, {}, async () => new Response(unpacked));
}

/**
 * The player would turn `fonts` into style sheets of the page, `cl` into a class, and `ln` into an id, which is a
 * name on `window` too. On an old mask `cl` is a flag, and stays.
 */
function keepOutOfPage(key: string, value: unknown): unknown {
  return key === 'fonts' || key === 'ln' || (key === 'cl' && typeof value !== 'boolean') ? undefined : value;
}
