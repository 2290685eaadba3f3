import { afterEach, expect, it, vi } from 'vitest';
import { copyImageToClipboard } from './copyImage';

/** Loads only from an object address, as where the picture's server forbids anonymous access. */
class GuardedImage {
  naturalWidth = 8192;
  naturalHeight = 4096;
  onload?: () => void;
  onerror?: () => void;

  /**
   * Calls back at once, so the handlers must be set before the address.
   */
  set src(address: string) {
    (address.startsWith('blob:') ? this.onload : this.onerror)?.();
  }
}

function copyFetched(answer: Response): Promise<void> {
  vi.stubGlobal('Image', GuardedImage);
  vi.stubGlobal('fetch', async () => answer);
  return copyImageToClipboard('https://a.io/poster.jpg');
}

afterEach(() => vi.unstubAllGlobals());

it('fetches a picture that won’t load, and copies a huge one smaller', async () => {
  const drawImage = vi.fn();
  const write = vi.spyOn(navigator.clipboard, 'write').mockResolvedValue();
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue({ drawImage } as never);
  vi.spyOn(HTMLCanvasElement.prototype, 'toBlob').mockImplementation((done, type) => done(new Blob([], { type })));
  const copying = copyFetched(new Response('picture'));
  // Checked before awaiting: the write has to start in the same turn as the call, while the
  // picture is still pending.
  expect(write, 'Safari refuses what comes after the click').toHaveBeenCalledOnce();
  await copying;
  // 8192 × 4096 is twice the limit of 16 × 1024 × 1024 pixels, so each side shrinks by √½ and is
  // rounded down.
  expect(drawImage.mock.lastCall?.slice(3)).toEqual([5792, 2896]);
  expect(write.mock.lastCall?.[0][0]?.types).toEqual(['image/png']);
});

// The second size is one byte over the limit.
it.each([
  [404, 0, 'Failed to load image'],
  [200, 5 * 1024 * 1024 + 1, 'Image exceeds 5 MB'],
])('says why it can’t copy after %i with %i bytes', async (status, size, reason) => {
  await expect(copyFetched(new Response(new Uint8Array(size), { status }))).rejects.toThrow(reason);
});
