import { useEffect, useReducer } from 'react';
import { followPicture, knownPicture } from './examinePicture';
import type { Examined } from './lookAtPicture';

/** What is known of a stranger's picture, once it has been looked at. */
export function usePicture(address: string): Examined | undefined {
  return usePictures([address])[0];
}

export function usePictures(addresses: readonly string[]): (Examined | undefined)[] {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const key = addresses.join('\0');

  useEffect(() => {
    const showing = new AbortController();
    for (const address of key.split('\0').filter(Boolean)) followPicture(address, showing.signal, redraw);
    return () => showing.abort();
  }, [key]);

  return addresses.map(knownPicture);
}

/** For a video, which draws its poster as an element does. */
export function usePosterAddress(address = ''): string | undefined {
  const picture = usePicture(address);
  return picture?.kind === 'bitmap' ? picture.src : undefined;
}
