/*
 * Checks how often a failed video is loaded again and with which preload it is drawn. A stubbed
 * fetch plays the host, the error event is fired by hand, and fake timers pass the minute in which
 * a retry may come. A retry shows as a setAttribute call on the video element.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { decoded, startCellPage } from '../testing/cellPage';
import { fakeContext, fakeMessage } from '../testing/fakeContext';
import { VideoCell } from './VideoCell';
import { VideoContent } from './videoContent';

const [DECODE, NOT_SUPPORTED] = [3, 4];

beforeEach(() => {
  startCellPage();
  vi.stubGlobal('MediaError', { MEDIA_ERR_DECODE: DECODE });
});

it.each([
  ['a host that is gone', NOT_SUPPORTED, () => Promise.reject(new TypeError()), 'metadata', 1],
  ['a proxy without its host', NOT_SUPPORTED, async () => new Response(null, { status: 502 }), 'metadata', 1],
  ['a kind that the browser doesn’t know', NOT_SUPPORTED, async () => new Response(), 'none', 1],
  ['pictures that can’t be decoded', DECODE, () => Promise.reject(new TypeError()), 'none', 0],
])('after %s (code %i), loads only what may have come since', async (name, code, answer, preload, tries) => {
  vi.useFakeTimers();
  vi.stubGlobal('fetch', answer);
  // The name makes the address differ in each row: the cell's module remembers unplayable
  // addresses between drawings, so a shared one would carry "none" into the next row.
  const message = fakeMessage(decoded(new VideoContent(), { url: `https://a.test/${name}` }));
  const draw = () => render(<VideoCell message={message} context={fakeContext()} />);
  const { unmount } = draw();
  const video = screen.getByLabelText<HTMLVideoElement>('[Short video]');
  // The handler reads the code from the element, so this has to stand before the event is fired.
  vi.spyOn(video, 'error', 'get').mockReturnValue({ code } as MediaError);
  await act(async () => fireEvent.error(video));
  expect(video.preload).toBe(preload);
  // Watched only from here, so that attributes written while drawing the failure don't count as
  // tries.
  const reset = vi.spyOn(video, 'setAttribute');
  await act(() => vi.advanceTimersByTimeAsync(60_000));
  expect(reset).toHaveBeenCalledTimes(tries);
  unmount();
  // A new cell starts with the preload that the old one ended with, as the memory lies outside the
  // component.
  draw();
  expect(screen.getByLabelText('[Short video]')).toHaveAttribute('preload', preload);
});

const [gone, there] = [() => Promise.reject(new TypeError()), async () => new Response()];

it.each([
  ['comes back in the moment between the failure and the question why', [gone, there, there, there], 2],
  ['is there, but has no such file', [there, there, there], 1],
])('a video whose host %s gets one more try', async (name, answers, tries) => {
  vi.useFakeTimers();
  const message = fakeMessage(decoded(new VideoContent(), { url: `https://a.test/${name}` }));
  render(<VideoCell message={message} context={fakeContext()} />);
  const video = screen.getByLabelText('[Short video]');
  const reset = vi.spyOn(video, 'setAttribute');
  for (const answer of answers) {
    vi.stubGlobal('fetch', answer);
    await act(async () => fireEvent.error(video));
    await act(() => vi.advanceTimersByTimeAsync(60_000));
  }
  // A changed preload can also go through setAttribute, so only writes of the source count.
  expect(reset.mock.calls.filter(([name]) => name === 'src')).toHaveLength(tries);
});
