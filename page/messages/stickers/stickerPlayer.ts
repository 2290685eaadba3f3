// The light build has no `eval`, so a stranger's animation can't run expressions.
import lottie from 'lottie-web/build/player/lottie_light';
import { fetchAnimation } from './stickerAnimation';

/** Plays the animation at the address in the element until the signal ends it. Rejects for a file that is none. */
export async function playSticker(container: Element, url: string, loop: boolean, signal: AbortSignal): Promise<void> {
  const animationData = await fetchAnimation(url, signal);
  signal.throwIfAborted();
  const autoplay = !matchMedia('(prefers-reduced-motion: reduce)').matches;
  const animation = lottie.loadAnimation({ container, renderer: 'svg', loop, autoplay, animationData });
  signal.addEventListener('abort', () => animation.destroy());
}
