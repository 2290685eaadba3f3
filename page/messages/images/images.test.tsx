/*
 * Tests picture messages from their payload to the drawn cell: the scaling, the choice of pictures
 * for the gallery, the state of a transfer, and how a cell reacts when its picture loads or fails.
 * The first three call plain functions with tables or made-up messages. The cell tests start a
 * page first and fire the load and error events by hand.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { MediaMessageUploadTask } from '@/im/upload/mediaUploadTask';
import { ConnectStatus } from '@/imClient/connectManager';
import { TaskStatus } from '@/imClient/messageTask';
import { MessageExtra, MessageStatus } from '@/imClient/records';
import { decoded, startCellPage } from '../testing/cellPage';
import { fakeContext, fakeMessage } from '../testing/fakeContext';
import { createRichTextContent } from '../text/richTextContent';
import { fitSize } from './fitSize';
import { collectGalleryImages, imageGalleryKey } from './galleryImages';
import { ImageCell } from './ImageCell';
import { ImageContent } from './imageContent';
import { getImageTransferState } from './transferState';

const image = (payload: Record<string, unknown>) => decoded(new ImageContent(), payload);

// The smallest factor decides: 2000 by 1000 has 0.33 for the width and 0.372 for the height, so it
// becomes 660 by 330. At 9000 by 2 the height would round to 0 and is lifted to 1.
it.each([
  [2000, 1000, 660, 330],
  [300, 900, 124, 372],
  [100, 80, 100, 80],
  [9000, 2, 660, 1],
])('draws %i by %i as %i by %i', (width, height, ...fitted) => {
  // Comparing the values as a list relies on `fitSize` returning the width before the height.
  expect(Object.values(fitSize({ width, height }, { width: 660, height: 372 }))).toEqual(fitted);
});

// The second message repeats the number 'two' under another sender and must still be offered. The
// blob between 'a' and 'b' is left out.
it('offers the pictures that have arrived and may be seen, under the index of their block', () => {
  const picture = (clientMsgNo: string, fields = {}, payload = {}) =>
    fakeMessage(image({ url: clientMsgNo, ...payload }), { clientMsgNo, ...fields });
  // The text block takes index 0, so the picture is expected under index 1.
  const rich = fakeMessage(createRichTextContent([{ type: 'text' }, { type: 'image', url: 'block' }]));
  const gallery = collectGalleryImages(
    [
      picture('two', {}, { images: [{ url: 'a', width: '40', height: 30 }, { url: ' BLOB:x' }, { url: 'b' }] }),
      picture('two', { fromUID: 'copycat' }),
      picture('waiting', { status: MessageStatus.waiting }),
      picture('uploading'),
      picture('revoked', { remoteExtra: Object.assign(new MessageExtra(), { revoke: true }) }),
      picture('burning', {}, { flame: 1 }),
      rich,
    ],
    {
      resolveUrl: (url) => `/${url}`,
      // The other messages have no upload, which counts as a finished one.
      getUploadStatus: (no) => (no === 'uploading' ? TaskStatus.processing : undefined),
    },
  );
  expect(gallery.map(({ src }) => src)).toEqual(['/a', '/b', '/two', '/block']);
  expect(gallery[0]).toMatchObject({ width: 40, height: 30 });
  // The key matches without a position because the message has an id; `hasArrived` would have held
  // it back otherwise.
  expect(gallery.at(-1)?.key).toBe(imageGalleryKey(rich, 1));
});

/**
 * Two separate functions, since `toEqual` compares functions by identity: the rows thus tell which
 * of the two retries is offered.
 */
const [onUploadRetry, onMessageRetry] = [() => {}, () => {}];
// The first row stays below the threshold for small files and shows no progress even at 38
// percent. `2 << 20` is 2,097,152 bytes, which is above it, yet at 0 percent it reads as sending
// too.
it.each([
  [500_000, 'processing', 38, 'waiting', { status: 'sending' }],
  [2 << 20, 'processing', 0, 'waiting', { status: 'sending' }],
  [2 << 20, 'processing', 38, 'waiting', { status: 'uploading', progress: 38 }],
  [2 << 20, 'cancelled', 38, 'failed', { status: 'failed', onRetry: onUploadRetry }],
  [2 << 20, 'success', 100, 'failed', { status: 'failed', onRetry: onMessageRetry }],
  [2 << 20, 'success', 100, 'normal', undefined],
] as const)('shows %i bytes, upload %s at %i, message %s', (size, status, percent, messageStatus, expected) => {
  const transfer = { file: { size }, upload: { status, percent }, hasRemoteUrl: status === 'success', messageStatus };
  expect(getImageTransferState({ ...transfer, onUploadRetry, onMessageRetry })).toEqual(expected);
});

it('gives a picture without a size that of the loaded file, within the limits', () => {
  startCellPage();
  render(<ImageCell message={fakeMessage(image({ url: 'a.png' }))} context={fakeContext()} />);
  const picture = screen.getByRole<HTMLImageElement>('img', { name: '[Image]' });
  // The file's own size is set before the load event, which is when the cell takes it over. The
  // factor is 0.33 again, hence 660 by 330.
  vi.spyOn(picture, 'naturalWidth', 'get').mockReturnValue(2000);
  vi.spyOn(picture, 'naturalHeight', 'get').mockReturnValue(1000);
  fireEvent.load(picture);
  expect(picture.parentElement?.style).toMatchObject({ width: '660px', aspectRatio: '660 / 330' });
});

it('tries a picture that failed during an outage again when the connection is back', () => {
  startCellPage();
  // The spy has to be in place before the cell is drawn, so that it catches the listener which the
  // test calls below.
  const listen = vi.spyOn(currentImRuntime().connectManager, 'addConnectStatusListener');
  render(<ImageCell message={fakeMessage(image({ url: 'a.png' }))} context={fakeContext()} />);
  fireEvent.error(screen.getByRole('img'));
  expect(screen.getByRole('img')).not.toHaveAttribute('src');
  act(() => listen.mock.lastCall?.[0](ConnectStatus.connected));
  expect(screen.getByRole('img')).toHaveAttribute('src', expect.stringContaining('a.png'));
});

it('is forwarded without an upload when each of its several pictures is stored', async () => {
  const { message } = fakeMessage(image({ images: [{ url: 'a' }, { url: 'b' }] }));
  const task = new MediaMessageUploadTask(message, {} as never);
  await task.start();
  expect(task.status).toBe(TaskStatus.success);
});
