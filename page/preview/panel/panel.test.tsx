/*
 * Tests the panel around a previewed file: its list of the chat's files, its closing when the
 * message is deleted or recalled, the body's recovery from a crash, the wording of times, and the
 * preview of an issue. Several cases write into the ZERuv object that all of them import, and one
 * swaps the IM runtime too, so resetApp runs after each case. Where an answer or a socket event
 * changes what is shown, it goes through act, so that React has caught up before the next check.
 */
import { act, render, screen } from '@testing-library/react';
import { userEvent } from '@testing-library/user-event';
import { afterEach, expect, it, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { replaceImRuntime } from '@/framework/im/currentImRuntime';
import { resetApp } from '@/framework/testing/testApp';
import { t } from '@/framework/text/i18n';
import { createLocaleFormatter } from '@/framework/text/localeFormatter';
import { PlainTextContent } from '@/imClient/contents';
import { Channel, type Message } from '@/imClient/records';
import { createFakeIm } from '@/imClient/testing/fakeIm';
import { FileContent } from '@/messages/files/fileContent';
import { fileRendererRegistry } from '../registry';
import { formatTime } from './conversationFiles';
import { FileBody } from './FileBody';
import { FilePreviewPane } from './FilePreviewPane';
import { WebhookIssuePreviewPanel } from './WebhookIssuePreviewPanel';

afterEach(resetApp);

it('lists the files of the chat that the preview is from, however late another’s arrive', async () => {
  // Holds the resolver of each chat's request, so that the test can choose the order of the
  // answers.
  const answers = new Map<string, () => void>();
  const record = (name: string, url: string) => ({ message_id: name, name, url });
  const channelFiles = (id: string) =>
    new Promise((resolve) => {
      // The second record has no address, and the list expected below leaves it out.
      const files = [record(`${id}.zip`, `https://files.test/${id}`), record('nowhere.zip', '')];
      answers.set(id, () => resolve({ has_more: false, files }));
    });
  Object.assign(ZERuv.dataSource, { channelDataSource: { channelFiles }, commonDataSource: { getFileURL: String } });
  const paneOf = (sourceChannelId: string) => {
    const file = { url: 'https://files.test/a', name: 'a.zip', extension: 'zip', sourceChannelId };
    return (
      <FilePreviewPane file={file} place="column" showBackButton={false} onClose={vi.fn()} onReplyFile={vi.fn()} />
    );
  };

  // The pane moves on to the other chat before either request is answered.
  render(paneOf('group')).rerender(paneOf('thread'));
  // The chat that was left answers last. If that answer were taken, the list would show group.zip.
  for (const id of ['thread', 'group']) await act(async () => answers.get(id)?.());
  await userEvent.click(screen.getByRole('button', { name: 'a.zip' }));
  expect(screen.getAllByRole('listitem').map((entry) => entry.textContent)).toEqual(['thread.zip']);
  expect(screen.queryByRole('button', { name: t('base.filePreview.reply') })).toBeNull();
});

it('knows the chat of a file that was chosen after one without a chat, as in a forwarded history', async () => {
  const files = [{ message_id: '7', name: 'b.zip', url: 'https://files.test/b' }];
  const channelDataSource = { channelFiles: async () => ({ has_more: false, files }) };
  Object.assign(ZERuv.dataSource, { channelDataSource, commonDataSource: { getFileURL: String } });
  // The file names no chat, so the pane has groupNo alone to go by, and the chosen file must carry
  // that chat along.
  const file = { url: 'https://files.test/a', name: 'a.zip', extension: 'zip' };
  const onFileChange = vi.fn();
  const place = { place: 'column', showBackButton: false, groupNo: 'design' } as const;
  render(<FilePreviewPane file={file} {...place} onFileChange={onFileChange} onClose={vi.fn()} />);
  await userEvent.click(screen.getByRole('button', { name: 'a.zip' }));
  await userEvent.click(await screen.findByRole('button', { name: 'b.zip' }));
  const chat = { sourceChannelId: 'design', sourceChannelType: 2 };
  expect(onFileChange).toHaveBeenCalledExactlyOnceWith(expect.objectContaining(chat));
});

it('hears of its chat while it is open: of new files, deletions, and a recall that came without a connection', async () => {
  const { im, clock, connect, latestSocket } = createFakeIm();
  replaceImRuntime(im);
  im.contents.register(8, () => new FileContent());
  const socket = connect();
  // Each load of the list is one call, so the counts below tell when the pane has asked anew.
  const channelFiles = vi.fn(async () => ({ has_more: false, files: [] }));
  // Serves twice: as the message that is deleted, and as the answer to the sync after the
  // reconnect, where its remoteExtra tells of the recall.
  const recalled = { messageID: 'id7', remoteExtra: { revoke: true } } as Message;
  Object.assign(ZERuv.dataSource, { channelDataSource: { channelFiles } });
  Object.assign(ZERuv, { conversationProvider: { syncMessages: async () => [recalled] } });
  const source = { messageId: 'id7', messageSeq: 7, sourceChannelId: 'g1', sourceChannelType: 2 };
  const file = { ...source, url: 'https://files.test/a', name: 'a.zip', extension: 'zip' };
  // A mock closes nothing, so the pane stays mounted after the first call and can be told a second
  // time.
  const onClose = vi.fn();
  render(<FilePreviewPane file={file} place="column" showBackButton={false} onClose={onClose} />);

  // A message without a file leaves the count at 1, the load from when the pane opened.
  await act(async () => socket.deliver({ message_seq: 8 }));
  expect(channelFiles).toHaveBeenCalledTimes(1);
  await act(async () => socket.deliver({ message_seq: 9, payload: { type: 8, name: 'b.zip' } }));
  expect(channelFiles).toHaveBeenCalledTimes(2);
  // One's own text with a picture, and the text that went out behind it, which is the chat's last message by then.
  const group = new Channel('g1', 2);
  const picture = new PlainTextContent('a.zip');
  // Overrides the getter of this one instance, so the plain text sent next, "Here", keeps its own
  // type.
  vi.spyOn(picture, 'contentType', 'get').mockReturnValue(14);
  const own = await im.chatManager.send(picture, group);
  await im.chatManager.send(new PlainTextContent('Here'), group);
  // Only the acknowledgement gives the message its place in the chat, and it comes after the
  // second text was sent. A pane that looked at the chat's last message alone would miss it.
  await act(async () => socket.acknowledge(own, 10));
  expect(channelFiles).toHaveBeenCalledTimes(3);

  // Another message's deletion must not close the pane; the one with the file's own messageId
  // must.
  ZERuv.shared.notifyMessageDeleteListener({ messageID: 'id6' } as Message);
  expect(onClose).not.toHaveBeenCalled();
  ZERuv.shared.notifyMessageDeleteListener(recalled);
  expect(onClose).toHaveBeenCalledTimes(1);

  // No recall command is delivered here. The pane has to learn of it from the sync, and it loads
  // the list again as well: the second close and the fourth load.
  socket.drop();
  clock.advance(1000);
  await act(async () => latestSocket().accept());
  expect([onClose.mock.calls.length, channelFiles.mock.calls.length]).toEqual([2, 4]);
});

it('draws the next file although its renderer has crashed on the one before', () => {
  // React logs an error that a boundary has caught, which would clutter the output of a passing
  // test.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // The spread calls the spy before its return value is set, when it still passes through to the
  // real registry. So the entry for txt stays whole but for its renderer.
  vi.spyOn(fileRendererRegistry, 'getRenderer').mockReturnValue({
    ...fileRendererRegistry.getRenderer('txt'),
    // Throws for "broken", which is no absolute URL, and gives "files.test" for the second
    // address.
    renderer: ({ file }) => new URL(file.url).hostname,
  });
  const bodyOf = (url: string) => <FileBody file={{ url, name: 'a.txt', extension: 'txt' }} />;
  const { container, rerender } = render(bodyOf('broken'));
  expect(screen.getByRole('alert')).toBeInTheDocument();
  // The same tree gets the new file, so the crash has to be forgotten without a remount.
  rerender(bodyOf('https://files.test/a'));
  expect(container).toHaveTextContent(/^files.test$/);
});

// At 23 hours the clock time still stands, although it was 13:00 UTC of the day before. 6.5 days
// count as 6, and from 7 days on there is a date, with its year if that is another. The open digit
// allows for the time zone of the machine.
it.each([
  [23, /^\d\d:\d\d$/],
  [25, /^yesterday$/],
  [6.5 * 24, /^6 days ago$/],
  [7 * 24, /^Mar \d$/],
  [100 * 24, /^Dec \d, 2025$/],
])('words the time of a file that is %d hours old', (hours, words) => {
  const now = Date.UTC(2026, 2, 12, 12);
  // The file's time goes in as seconds, but now as milliseconds.
  expect(formatTime(now / 1000 - hours * 3600, createLocaleFormatter('en-US'), now)).toMatch(words);
});

it('offers an issue’s link when nothing draws it, and closes on an Escape that nobody else took', () => {
  const onClose = vi.fn();
  const target = { workspaceSlug: 'trail', issueIdentifier: 'TR-7', sourceUrl: 'https://issues.test/TR-7' };
  render(<WebhookIssuePreviewPanel target={target} onClose={onClose} />);
  expect(screen.getByRole('link')).toHaveAttribute('href', target.sourceUrl);

  const dialog = render(<dialog open />).getByRole('dialog');
  // Dispatched by hand, since isComposing has to be set: an Escape that ends the composing of a
  // character belongs to the input method.
  const pressEscape = (on: Element, isComposing = false) =>
    on.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, isComposing }));
  // An open dialog has the first claim to the key, so the panel behind it stays.
  pressEscape(dialog);
  pressEscape(document.body, true);
  expect(onClose).not.toHaveBeenCalled();
  pressEscape(document.body);
  expect(onClose).toHaveBeenCalledOnce();
});
