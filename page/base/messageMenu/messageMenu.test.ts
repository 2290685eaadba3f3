/*
 * Checks the message menu as a whole: entries are registered as in the app, and the tests ask the
 * registry for the items of a made-up message. The rule for recalling is also tested alone, as a
 * table of facts. Each test begins with a new fake session and a new registration, and changes to
 * ZERuv, the caches and the toasts are made on top of that. The order of steps matters where a
 * menu itself starts a request.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { group, infoOf, startFakeSession, thread } from '@/chat/testing/fakeSession';
import { ZERuv } from '@/framework/app/ZERuv';
import { toast } from '@/framework/controls/toast';
import { setCurrentImChannelInfoCache, setCurrentImChannelSubscribersCache } from '@/framework/im/currentImChannels';
import { resetApp } from '@/framework/testing/testApp';
import { noteToldFailures } from '@/framework/testing/toldFailures';
import { GroupRole } from '@/im/model/roles';
import { DataSourceModule } from '@/im/sources/DataSourceModule';
import { type MessageContent, PlainTextContent } from '@/imClient/contents';
import { type Message, MessageExtra, MessageStatus } from '@/imClient/records';
import { copyImageToClipboard } from '@/messages/clipboard/copyImage';
import { FileContent } from '@/messages/files/fileContent';
import { ImageContent } from '@/messages/images/imageContent';
import { fakeContext, fakeMessage } from '@/messages/testing/fakeContext';
import { registerMessageContextMenus } from './registerMessageMenu';
import { canShowRevokeMenu, type RevokeFacts } from './revokeRule';

// Replaces the module's functions with mocks that do nothing until a test tells them what to
// answer.
vi.mock('@/messages/clipboard/copyImage');

const { normal, owner, manager } = GroupRole;
const text = new PlainTextContent('hi');

// The service knows tess as an ordinary member and says of gone that they are none, which are the
// two answers the role lookup must handle.
beforeEach(() => {
  startFakeSession({
    '/v1/groups/team/members/tess': { exists: true, member: { uid: 'tess', role: normal } },
    '/v1/groups/team/members/gone': { exists: false },
  });
  new DataSourceModule().init();
  // The reaction entry listens to the document for good, and this document outlives the test.
  vi.spyOn(document, 'addEventListener').mockReturnValue();
  registerMessageContextMenus();
});

afterEach(() => {
  resetApp();
  vi.useRealTimers();
});

/**
 * Asks through the registry and not the entry itself, so the guard for burn-after-reading messages
 * is part of what is tested.
 */
const menuOf = (content: MessageContent, fields?: Partial<Message>) =>
  ZERuv.endpoints.messageContextMenus(fakeMessage(content, fields).message, fakeContext());
const actionsOf = (...message: Parameters<typeof menuOf>) => menuOf(...message).map(({ actionKey }) => actionKey);

// Now is 1000 and the limit 120 seconds: an own message from 880 is exactly 120 old and may go,
// one from 879 is 121 old and may not. A limit of 0 means no limit. A manager outranks normal
// members only, and an ordinary member can't recall another's message however new it is.
test.each<[Partial<RevokeFacts>, boolean]>([
  [{ messageSend: true, messageTimestamp: 880 }, true],
  [{ messageSend: true, messageTimestamp: 879 }, false],
  [{ messageSend: true, revokeSecond: 0 }, true],
  [{ messageSend: true, myRole: manager, targetRole: manager }, false],
  [{ myRole: owner }, true],
  [{ myRole: owner, messageID: '' }, false],
  [{ myRole: manager, targetRole: normal }, true],
  [{ myRole: manager, targetRole: manager }, false],
  [{ myRole: manager, targetRole: owner }, false],
  [{ myRole: normal, targetRole: normal, messageTimestamp: 1000 }, false],
  [{ isBotOwner: true }, true],
])('recall with %o: %s', (facts, allowed) => {
  // Unless a row says otherwise, the message is somebody else's, 1000 seconds old and without
  // known roles, so each row shows what its own facts change.
  const old = { messageID: '1', messageSend: false, messageTimestamp: 0, revokeSecond: 120 };
  expect(canShowRevokeMenu({ ...old, ...facts }, 1000)).toBe(allowed);
});

test.each(['tess', 'gone'])(
  'in a thread a manager may recall what %s wrote once the group has told their role',
  async (fromUID) => {
    // Ann is the signed-in user. The author is left out of the list on purpose, since only an
    // unlisted one makes the menu ask the service.
    setCurrentImChannelSubscribersCache(group('team'), [{ uid: 'ann', name: 'Ann', role: manager }]);
    // The thread belongs to the group "team", whose roles apply in it. Each call builds a menu and
    // may thereby start a lookup.
    const mayRecall = () => actionsOf(text, { channel: thread('team____t'), fromUID }).includes('revoke');
    // The first lookup fails, so the first menu can't know the role. Once that failure has
    // settled, the second menu asks again, and a later one finds the answer.
    vi.spyOn(ZERuv.dataSource.channelDataSource, 'subscriber').mockRejectedValueOnce(new Error('offline'));
    expect(mayRecall()).toBe(false);
    await vi.advanceTimersByTimeAsync(0);
    expect(mayRecall()).toBe(false);
    await vi.waitFor(() => expect(mayRecall()).toBe(true));
  },
);

test.each([
  ['disbanded', () => setCurrentImChannelInfoCache(infoOf(group('team'), { orgData: { status: 2 } }))],
  ['lost', () => setCurrentImChannelSubscribersCache(group('team'), [])],
])('a %s group offers only what changes nothing in it', (_, end) => {
  // Without this the menu would lack createThread from the start, and its disappearance couldn't
  // be seen.
  ZERuv.remoteConfig.threadOn = true;
  setCurrentImChannelSubscribersCache(group('team'), [{ uid: 'ann', name: 'Ann', role: owner }]);
  // Must be taken before the group ends, as the comparison lists what was there and is gone.
  const before = actionsOf(text);
  end();
  expect(before.filter((action) => !actionsOf(text).includes(action))).toEqual(['reply', 'revoke', 'createThread']);
});

test('Copy takes the text that is shown', () => {
  const written = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  const remoteExtra = Object.assign(new MessageExtra(), { isEdit: true, contentEdit: new PlainTextContent('edited') });
  const streams = [{ clientMsgNo: '2', streamSeq: 1, content: new PlainTextContent(' there') }];
  // The first case is an edited message, the second a stream whose pieces follow the "hi" of the
  // message.
  for (const fields of [{ remoteExtra }, { streamOn: true, streams }]) {
    menuOf(text, fields)
      .find(({ actionKey }) => actionKey === 'copy')
      ?.onClick?.();
  }
  // The clicks aren't awaited, so this also demands that the text reaches the clipboard call
  // before the handler first yields.
  expect(written.mock.calls).toEqual([['edited'], ['hi there']]);
});

test('Copy image needs an address, and says how it went', async () => {
  const url = 'https://files.test/a.png';
  const copy = (image: ImageContent) => menuOf(image).find(({ actionKey }) => actionKey === 'copyImage');
  const [success, told] = [vi.spyOn(toast, 'success'), noteToldFailures()];
  // The same item is clicked twice: the first copy succeeds and the second fails with a reason
  // that must be told.
  vi.mocked(copyImageToClipboard).mockResolvedValueOnce().mockRejectedValueOnce(new Error('Too large'));
  expect(copy(new ImageContent())).toBeUndefined();
  const item = copy(Object.assign(new ImageContent(), { url }));
  await item?.onClick?.();
  await item?.onClick?.();
  expect(copyImageToClipboard).toHaveBeenCalledWith(url);
  expect([success.mock.calls, told]).toEqual([[['Image copied']], ['Too large']]);
});

test('a sent file offers the drive by what the drive knows of it, and a failed one offers no saving', () => {
  const file = Object.assign(new FileContent(undefined, 'a.pdf'), { url: 'https://files.test/a.pdf' });
  // Keeps saveAs, saveDrive and viewDrive, in the order of the menu.
  const saving = (fields?: Partial<Message>) => actionsOf(file, fields).filter((key) => /save|Drive/.test(key ?? ''));
  ZERuv.remoteConfig.driveOn = true;
  // The item depends on whether these functions exist; the test never clicks, so empty ones will
  // do.
  ZERuv.saveMessageToDriveAt = async () => {};
  ZERuv.openDriveFile = () => {};
  // No lookup of transfers is set yet, so the state is unknown and the drive isn't offered.
  expect(saving()).toEqual(['saveAs']);
  ZERuv.getDriveTransferred = () => null;
  expect(saving()).toEqual(['saveDrive', 'saveAs']);
  ZERuv.getDriveTransferred = () => ({ file_id: 1, space_id: 'A' });
  expect(saving()).toEqual(['viewDrive', 'saveAs']);
  expect(saving({ status: MessageStatus.failed })).toEqual([]);
});
