/*
 * Sends a large video through the desktop shell and types a text while it is being compressed. The
 * text must show in the chat at once, yet the service stores it behind the video.
 */
import { join } from 'node:path';
import { expect } from 'vitest';
import { field, message, open } from '../chat/steps';
import { makeLargeVideo, pickFiles, startSignedIn } from '../shell/steps';
import { test } from '../support/desktop';
import { expectStored } from './steps';

test('a large video goes out as the shell has compressed it, and holds up nobody who types', async ({
  desktop,
  service,
}) => {
  const video = join(desktop.home, 'walk.webm');
  await makeLargeVideo(video);
  const sam = await startSignedIn(desktop, 'sam');
  await sam.getByRole('tab', { name: /Recent/ }).click();
  await open(sam, 'Showcase');
  await field(sam).click();
  await pickFiles(sam, '.vz-composer [type=file]', [video]);
  // Makes sure that compression is under way before typing starts.
  await sam.getByText(/^Compressing video/).waitFor();
  await sam.keyboard.type('look');
  await sam.keyboard.press('Enter');
  await message(sam, 'look').waitFor();

  const [file] = await expectStored(service, { type: 8, name: 'walk.mp4' }, { type: 1, content: 'look' });
  // A missing size becomes NaN and fails the comparison too.
  expect(Number(file?.size)).toBeLessThan(7.6 * 1024 * 1024);
});
