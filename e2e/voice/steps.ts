import type { Page } from 'playwright-core';

interface Watched {
  tracks: MediaStreamTrack[];
  /** Of the latest recording. */
  startedAt: number;
}

declare const microphone: Watched;

/** Ann with a microphone. With settings she has agreed to voice input already. */
export function annWith(settings?: object, storage: Record<string, string> = {}) {
  const record = JSON.stringify({ enabled: true, consent: { protocolVersion: '1.12', ackedAt: null }, ...settings });
  return {
    user: 'ann',
    permissions: ['microphone'],
    storage: { ...storage, ...(settings && { 'zuno.voice-input.v1.ann': record }) },
  };
}

/** Notes what the page does with the real microphone. Call it before the page loads. */
export async function watchMicrophone(page: Page): Promise<Page> {
  await page.addInitScript(() => {
    const watched: Watched = { tracks: [], startedAt: 0 };
    Object.assign(window, { microphone: watched });
    const { getUserMedia } = MediaDevices.prototype;
    MediaDevices.prototype.getUserMedia = async function (constraints) {
      const stream = await getUserMedia.call(this, constraints);
      watched.tracks.push(...stream.getTracks());
      return stream;
    };
    const { start } = MediaRecorder.prototype;
    MediaRecorder.prototype.start = function () {
      start.call(this);
      watched.startedAt = performance.now();
    };
  });
  return page;
}

export const trackStates = (page: Page) => page.evaluate(() => microphone.tracks.map(({ readyState }) => readyState));

export const recordingStart = (page: Page) => page.evaluate(() => microphone.startedAt);

export const pill = (page: Page, name = 'Voice input') => page.getByRole('status', { name, exact: true });

/** Until the recording is long enough to count as speech. */
export async function speak(page: Page): Promise<void> {
  await pill(page).waitFor();
  const shownAt = await page.evaluate(() => Date.now());
  await page.waitForFunction((since) => Date.now() - since > 1000, shownAt);
}

/** Taps the shortcut, speaks and taps again, and waits until the dictation is over. */
export async function dictate(page: Page): Promise<void> {
  await page.keyboard.press('AltRight');
  await speak(page);
  await page.keyboard.press('AltRight');
  await page.locator('.vz-voice-pill').waitFor({ state: 'detached' });
}
