// The light build has no `eval`, so a stranger's animation can't run expressions.
import lottie from 'lottie-web/build/player/lottie_light';
import { recordOf } from '../payload';

const GZIP_SIGNATURE = 0x1f8b;

/** Plays the animation at the address in the element until the signal ends it. Rejects for a file that is none. */
export async function playSticker(container: Element, url: string, loop: boolean, signal: AbortSignal): Promise<void> {
  // Its fonts would make the player add the sender's style sheets to the page.
  const { fonts: _fonts, ...animationData } = recordOf(await fetchAnimation(url, signal));
  signal.throwIfAborted();
  if (!Array.isArray(animationData.layers)) throw new Error('The file is no animation');
  const autoplay = !matchMedia('(prefers-reduced-motion: reduce)').matches;
  const animation = lottie.loadAnimation({ container, renderer: 'svg', loop, autoplay, animationData });
  signal.addEventListener('abort', () => animation.destroy());
}

async function fetchAnimation(url: string, signal: AbortSignal): Promise<unknown> {
  const response = await fetch(url, { credentials: 'omit', signal });
  if (!response.ok) throw new Error(`The sticker answered ${response.status}`);
  const file = await response.blob();
  const isPacked = new DataView(await file.slice(0, 2).arrayBuffer()).getUint16(0) === GZIP_SIGNATURE;
  return new Response(isPacked ? file.stream().pipeThrough(new DecompressionStream('gzip')) : file).json();
}
