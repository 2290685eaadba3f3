const COVER_QUALITY = 0.8;

/** The first frame as a data address; none for a video that this browser cannot play. */
export function readVideoCover(file: File): Promise<string | undefined> {
  const address = URL.createObjectURL(file);
  const video = Object.assign(document.createElement('video'), { preload: 'auto', muted: true, playsInline: true });
  return new Promise<string | undefined>((resolve) => {
    video.onerror = () => resolve(undefined);
    // The events of loading and seeking can come before the frame is there, and would give a black cover.
    video.requestVideoFrameCallback?.(() => resolve(frameOf(video)));
    video.onloadedmetadata = () => video.videoWidth === 0 && resolve(undefined);
    video.src = address;
  }).finally(() => URL.revokeObjectURL(address));
}

function frameOf(video: HTMLVideoElement): string | undefined {
  const canvas = Object.assign(document.createElement('canvas'), {
    width: video.videoWidth,
    height: video.videoHeight,
  });
  const context = canvas.getContext('2d');
  if (!context) return undefined;
  context.drawImage(video, 0, 0);
  return canvas.toDataURL('image/jpeg', COVER_QUALITY);
}
