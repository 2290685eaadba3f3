/*
 * Checks the file row and the paste handling of the composer's toolbar as a user meets them,
 * through buttons, progress bars and notices. Each test that draws a row first calls
 * `startCellPage`, directly or by way of `installDrive`, and then steers the row from outside:
 * through the bus, the task manager, the remote config or a changed message. The drive's hooks are
 * mocks placed on `ZERuv`, so that a test decides when and how they answer.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { bus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import type { DriveFile } from '@/framework/registry/slots';
import { MessageTask, TaskStatus } from '@/imClient/messageTask';
import { Channel, MessageStatus } from '@/imClient/records';
import { decoded, startCellPage } from '../testing/cellPage';
import { fakeContext, fakeMessage } from '../testing/fakeContext';
import { FileCell } from './FileCell';
import { FileToolbar } from './FileToolbar';
import { FileContent } from './fileContent';

/**
 * The name is in capitals on purpose: the preview is expected to carry the extension "pdf". A test
 * overrides single fields through `payload`.
 */
const file = (payload = {}) => decoded(new FileContent(), { name: 'Plan.PDF', size: 1536, url: 'a/1', ...payload });
const button = (name: string) => screen.getByRole('button', { name });
const COPY: DriveFile = { file_id: 7, space_id: 'A' };

/**
 * An upload that moves only when the test says so. `report` sets the state before it calls
 * `update`, so whoever is told by `update` reads the new values, and `restart` goes back to 0
 * percent.
 */
class ScriptedTask extends MessageTask {
  start() {}
  cancel() {}
  restart() {
    this.report(TaskStatus.processing, 0);
  }
  report(status: TaskStatus, progress: number) {
    Object.assign(this, { status, progress });
    this.update();
  }
}

it('asks for the preview of a file, but not of one whose address is unsafe', () => {
  startCellPage();
  const previews = vi.fn();
  bus.on('vz:file-preview', previews);
  const { rerender } = render(<FileCell message={fakeMessage(file())} context={fakeContext()} />);
  fireEvent.click(button('Plan.PDF'));
  expect(previews).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ url: 'http://service.test/v1/a/1', extension: 'pdf', sourceChannelId: 'team' }),
  );

  // "httpx" passes the `startsWith('http')` check in `resolveFileUrl` and so isn't made relative
  // to the page. Only `isSafeUrl` can turn it down.
  rerender(<FileCell message={fakeMessage(file({ url: 'httpx://h/1' }))} context={fakeContext()} />);
  expect(screen.queryByRole('button', { name: 'Plan.PDF' })).toBeNull();
  expect(button('Download')).toBeDisabled();
});

it('follows and restarts an upload that began after its row was drawn', async () => {
  startCellPage();
  // 1 << 20 is 1,048,576 bytes, just `SMALL_FILE_THRESHOLD`, so the file doesn't count as smaller
  // than it.
  const message = fakeMessage(file({ size: 1 << 20 }), { status: MessageStatus.waiting });
  render(<FileCell message={message} context={fakeContext()} />);
  const task = new ScriptedTask(message.message);
  // The task is run after the row is drawn, so the row has to learn of it from the manager's
  // listener; at the first drawing there was none to find.
  await currentImRuntime().taskManager.run(task);

  // `useUpload` rounds 33.4 to the 33 that the bar shows.
  act(() => task.report(TaskStatus.processing, 33.4));
  expect(screen.getByRole('progressbar')).toHaveAttribute('aria-valuenow', '33');
  act(() => task.report(TaskStatus.failed, 33.4));
  fireEvent.click(button('Retry'));
  expect(screen.getByRole('progressbar')).toHaveAttribute('aria-valuenow', '0');
});

/**
 * `check` is the answer to whether the file is in the drive already. Call this before drawing, so
 * that the row finds the setting and the hooks in place.
 */
function installDrive(check: () => Promise<DriveFile | null>) {
  startCellPage();
  ZERuv.remoteConfig.driveOn = true;
  const hooks = {
    saveMessageToDrive: vi.fn(async () => COPY),
    checkDriveTransferred: vi.fn(check),
    openDriveFile: vi.fn(),
  };
  Object.assign(ZERuv, hooks);
  return hooks;
}

it('saves to the drive once the message is stored, and then leads to the copy', async () => {
  const drive = installDrive(async () => null);
  // Only the first save fails. The second falls back to the mock's own answer, `COPY`, which is
  // why two equal calls are expected at the end.
  drive.saveMessageToDrive.mockRejectedValueOnce(new Error('full'));
  const message = fakeMessage(file(), { status: MessageStatus.waiting, channel: new Channel('sam', 1) });
  const { rerender } = render(<FileCell message={message} context={fakeContext()} />);
  fireEvent.click(button('Message is still being sent'));
  expect(drive.checkDriveTransferred).not.toHaveBeenCalled();

  message.status = MessageStatus.normal;
  rerender(<FileCell message={message} context={fakeContext()} />);
  fireEvent.click(button('Save to Drive'));
  await screen.findByText('Failed to save to Drive');
  fireEvent.click(button('Save to Drive'));
  fireEvent.click(await screen.findByRole('button', { name: 'View in Drive' }));
  // In a conversation of two the source names "tess", although the channel is "sam":
  // `driveSourceOf` resolves the id from the channel, the sender and the user who is logged in.
  const source = { im_group_no: 'tess', im_channel_type: 1, im_msg_id: '101' };
  expect(drive.saveMessageToDrive.mock.calls).toEqual([[source], [source]]);
  expect(drive.openDriveFile).toHaveBeenCalledExactlyOnceWith(COPY);
});

it('keeps the drive’s notice over a check that answers later, and hides with the setting', async () => {
  // A stand-by until the check is called; from then on `answer` is the resolver of the pending
  // promise.
  let answer = (_: null) => {};
  installDrive(() => new Promise((resolve) => (answer = resolve)));
  render(<FileCell message={fakeMessage(file())} context={fakeContext()} />);
  // The key ends in another message's id, 999, so this row must go on offering to save.
  act(() => bus.emit('vz:drive-transferred-changed', { sourceKey: '2#team#999', entry: COPY }));
  button('Save to Drive');
  act(() => bus.emit('vz:drive-transferred-changed', { sourceKey: '2#team#101', entry: COPY }));
  // The check answers "not there" after the notice for message 101 has come. The late null must
  // not take the copy away again.
  await act(async () => answer(null));
  button('View in Drive');

  ZERuv.remoteConfig.driveOn = false;
  // Setting the flag alone redraws nothing; the listeners have to be told.
  act(() => ZERuv.remoteConfig.notifyConfigChangeListeners());
  expect(screen.queryByRole('button', { name: /Drive/ })).toBeNull();
});

it('gives a pasted file to the composer that has the focus, and leaves other pastes alone', async () => {
  const [chat, thread] = [fakeContext(), fakeContext({ addPendingAttachments: vi.fn(async () => 'Too large') })];
  render(
    Object.entries({ chat, thread }).map(([name, context]) => (
      <div key={name} className="vz-composer">
        <input aria-label={name} />
        <FileToolbar conversationContext={context} />
      </div>
    )),
  );
  const field = screen.getByLabelText('thread');
  const files = [new File(['x'], 'a.png')];
  field.focus();
  // `fireEvent` returns false once a handler has called `preventDefault`. True therefore means
  // that a paste without files was left to the browser, and false below that the toolbar took it.
  expect(fireEvent.paste(field, { clipboardData: { files: [], items: [] } })).toBe(true);
  expect(fireEvent.paste(field, { clipboardData: { files } })).toBe(false);
  await screen.findByText('Too large');
  // From here on the field handles a paste itself. The toolbar must keep off such an event, so the
  // count of calls stays at one.
  field.addEventListener('paste', (event) => event.preventDefault());
  fireEvent.paste(field, { clipboardData: { files } });
  expect(thread.addPendingAttachments).toHaveBeenCalledExactlyOnceWith(files, 'paste');
  expect(chat.addPendingAttachments).not.toHaveBeenCalled();
});
