// @vitest-environment node
import { expect, it, vi } from 'vitest';
import { formatDuration, formatSecond } from './durations';
import { mapAddress } from './mapAddress';
import { type Recording, VoicePlayerManager } from './voicePlayer';
import { waveformBars } from './waveform';

it('rounds a voice’s time up and a video’s down', () => {
  // 59.01 rounds up to 60 and so carries into the minutes. Neither format has hours: 6000 seconds
  // stay 100 minutes.
  expect([0, 5.2, 59.01, 6000].map(formatSecond)).toEqual(['00:00', '00:06', '01:00', '100:00']);
  expect([0, 59.9, 65, 3725].map(formatDuration)).toEqual(['0:00', '0:59', '1:05', '62:05']);
});

it.each([
  ['stretches', [10, 20], 5, [10, 10, 20, 20, 20]],
  ['thins', [20, 1, 10, 1], 2, [20, 10]],
  ['scales', [0, 5], 2, [2, 20]],
  ['flattens silence in', [0, 0], 2, [2, 2]],
  ['leaves empty', [], 2, []],
])('%s a waveform', (_, samples, count, bars) => {
  // With a height of 20, `[0, 5]` scales by 4: the 5 reaches 20, and the 0 is raised to the lowest
  // bar of 2.
  expect(waveformBars(samples, count, 20)).toEqual(bars);
});

it('opens the map within the globe’s limits, and only when the build names one', () => {
  // The longitude is clamped from 200 to 180 while the latitude stays. In the title, the space and
  // the `&` must be escaped to remain one parameter.
  const place = { lng: 200, lat: -0.5, title: 'A B&c', address: '' };
  expect(mapAddress(place, 'https://map.test/m')).toBe('https://map.test/m?1_800_460_180_-0.5=&title=A+B%26c&address=');
  expect(mapAddress(place, '')).toBe('');
});

/**
 * `sounding` maps each recording that plays to its end callback: its size tells how many sound,
 * and calling a value plays the natural end. Each owner serves as its own message too, so the
 * player holds audio separately for the two voices.
 */
function voiceStage() {
  vi.useFakeTimers();
  const sounding = new Map<Recording, () => void>();
  const download = vi.fn(async (_url: string, _signal: AbortSignal) => new Uint8Array(1));
  const decode = vi.fn(async () => {
    const recording: Recording = {
      duration: 2,
      position: () => 0.5,
      play: (onEnd) => sounding.set(recording, onEnd),
      stop: () => sounding.delete(recording),
    };
    return recording;
  });
  const player = new VoicePlayerManager({ download, decode });
  const voice = () => {
    const owner = { onStatus: vi.fn(), onProgress: vi.fn() };
    return { ...owner, press: () => player.play(owner, owner, 'url'), leave: () => player.stop(owner) };
  };
  return { sounding, download, decode, a: voice(), b: voice() };
}

it('keeps only audio that has decoded', async () => {
  const { a, download, decode, sounding } = voiceStage();
  // The first press fails in the download and the second in the decoder, so neither leaves audio
  // behind. The third downloads again and plays, and the fourth uses the held bytes: three
  // downloads for four presses.
  download.mockRejectedValueOnce(new Error('503'));
  decode.mockRejectedValueOnce(new Error('no audio'));
  for (const status of ['waiting', 'waiting', 'playing', 'playing']) {
    await a.press();
    expect(a.onStatus).toHaveBeenLastCalledWith(status);
  }
  expect(download).toHaveBeenCalledTimes(3);

  // One tick reports 0.5 of 2 seconds. The end then reports 0 and clears the timer, so the further
  // second adds no call.
  vi.advanceTimersByTime(200);
  for (const end of sounding.values()) end();
  vi.advanceTimersByTime(1000);
  expect(a.onProgress.mock.calls).toEqual([
    [0.5, 2],
    [0, 2],
  ]);
  expect(a.onStatus).toHaveBeenLastCalledWith('waiting');
});

it('lets one voice sound, however the presses overlap', async () => {
  const { a, b, download, sounding } = voiceStage();
  // The second press comes while the first still awaits its download, so only the first signal is
  // aborted.
  await Promise.all([a.press(), b.press()]);
  expect(download.mock.calls.map(([, signal]) => signal.aborted)).toEqual([true, false]);
  expect(a.onStatus).toHaveBeenLastCalledWith('waiting');

  // The later press ends the earlier one before its recording starts, which leaves one sound.
  // Stopping with the other owner must not touch it.
  await Promise.all([b.press(), b.press()]);
  a.leave();
  expect(sounding.size).toBe(1);
  b.leave();
  expect(sounding.size).toBe(0);
});
