// The light build has no `eval`, so a stranger's animation can't run expressions.
import lottie from 'lottie-web/build/player/lottie_light';
import { hasHung, noteDrawing } from '@/framework/durable/hungDrawings';
import { fetchAnimation } from './stickerAnimation';

/** A busy window may take so long for what another would then think has hung it. */
const PATIENCE_MS = 3000;

/** They begin one after the other, so that none is taken for another that hangs the window. */
let last: Promise<unknown> = Promise.resolve();

/** Plays the animation at the address in the element until the signal ends it. Rejects for a file that is none. */
export async function playSticker(container: Element, url: string, loop: boolean, signal: AbortSignal): Promise<void> {
  if (hasHung(url)) await new Promise((resolve) => setTimeout(resolve, PATIENCE_MS));
  if (hasHung(url)) throw new Error('The animation has hung the window');
  const animationData = await fetchAnimation(url, signal);
  const beginning = last.then(() => {
    signal.throwIfAborted();
    const drawn = noteDrawing(url);
    const autoplay = !matchMedia('(prefers-reduced-motion: reduce)').matches;
    const animation = lottie.loadAnimation({ container, renderer: 'svg', loop, autoplay, animationData });
    signal.addEventListener('abort', () => animation.destroy());
    return drawn;
  });
  last = beginning.catch(() => {});
  return beginning;
}
