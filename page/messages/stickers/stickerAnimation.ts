import { examinePicture } from '@/framework/pictures/examinePicture';
import { type Bytes, readBounded } from '@/framework/rest/readBounded';
import { isJsonObject, type JsonObject } from '@/imClient/frames';
import { recordOf, recordsOf } from '../payload';
import { refuseCostly } from './animationCost';

const GZIP_SIGNATURE = 0x1f8b;
/** A sticker loads for everybody who scrolls past it, and a few kilobytes can unpack to gigabytes. */
const MAX_BYTES = 8 * 1024 * 1024;

/** The animation at a stranger's address, plain or packed. Rejects for a file that is none. */
export async function fetchAnimation(url: string, signal: AbortSignal): Promise<JsonObject> {
  const bytes = await readBounded(url, MAX_BYTES, { credentials: 'omit', signal });
  const isPacked = new DataView(bytes.buffer).getUint16(0) === GZIP_SIGNATURE;
  const json = new TextDecoder().decode(isPacked ? await unpack(bytes) : bytes);
  const file = parse(json);
  const { v, fr, ip, op, w, h, assets, layers } = file.slots ? parse(json, recordOf(file.slots)) : file;
  if (!Array.isArray(layers)) throw new Error('The file is no animation');
  const animation = { v, fr, ip, op, w, h, assets: recordsOf(assets), layers };
  refuseCostly(animation);
  await Promise.all(animation.assets.map((asset) => admitPicture(asset, signal)));
  return animation;
}

/** A picture inside the animation is a stranger's like any other. The player would take any value for an address. */
async function admitPicture(asset: JsonObject, signal: AbortSignal): Promise<void> {
  const { p, u, e } = asset;
  const picture = typeof p === 'string' ? await examinePicture(e ? p : `${u ?? ''}${p}`, signal) : undefined;
  Object.assign(asset, { u: '', p: picture?.kind === 'bitmap' ? picture.src : '', e: 1 });
}

function unpack(file: Bytes): Promise<Bytes> {
  const unpacked = new Blob([file]).stream().pipeThrough(new DecompressionStream('gzip'));
  return readBounded('', MAX_BYTES, {}, async () => new Response(unpacked));
}

/** With what stands in the slots wherever it is used. The player would look for it only while it draws. */
function parse(json: string, slots: JsonObject = {}): JsonObject {
  return recordOf(
    JSON.parse(json, (key, value) => {
      if (isLeftOut(key, value)) return undefined;
      return isJsonObject(value) && value.sid ? { ...value, ...recordOf(recordOf(slots[String(value.sid)]).p) } : value;
    }),
  );
}

/**
 * The player would turn `cl` into a class, and `ln` into an id, which is a name on `window` too. On an old mask `cl` is
 * a flag, and stays. With a `length`, any record would count as a list. What has `xt` is drawn even if nothing shows it.
 */
function isLeftOut(key: string, value: unknown): boolean {
  return key === 'ln' || key === 'length' || key === 'xt' || (key === 'cl' && typeof value !== 'boolean');
}
