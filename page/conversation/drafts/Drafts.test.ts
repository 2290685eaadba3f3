import { afterEach, beforeEach, expect, type MockInstance, test, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { resetApp, signInApp } from '@/framework/testing/testApp';
import { ConversationVM } from '@/im/conversation/ConversationVM';
import { DataSourceModule } from '@/im/sources/DataSourceModule';
import { Channel, ImConversation } from '@/imClient/records';
import { ComposerLink } from '../ComposerLink';
import type { PendingDraft, UnsentEditorBlock } from '../contracts';
import { VirtualGeometry } from '../list/VirtualGeometry';
import { Drafts } from './Drafts';
import { ExtraRecord } from './ExtraRecord';

let chats = 0;
let store: MockInstance;

beforeEach(() => {
  signInApp({ uid: 'ann', token: 'token' });
  new DataSourceModule().init();
  store = vi.spyOn(ZERuv.dataSource.channelDataSource, 'conversationExtraUpdate').mockResolvedValue({});
});

afterEach(() => {
  vi.restoreAllMocks();
  resetApp();
});

/** Without a stored draft the list of chats doesn't know the chat yet. */
function open(storedDraft?: string, pending: PendingDraft[] = []) {
  const channel = new Channel(`group-${++chats}`, 2);
  const vm = new ConversationVM(channel);
  const conversation = new ImConversation(currentImRuntime(), channel);
  conversation.remoteExtra.draft = storedDraft ?? '';
  const listed = vi.spyOn(vm, 'currentConversation', 'get');
  listed.mockReturnValue(storedDraft === undefined ? undefined : conversation);

  const link = new ComposerLink();
  const drafts = new Drafts(
    channel.channelID,
    new ExtraRecord(channel.channelID, vm, new VirtualGeometry(vm)),
    link,
    () => {},
  );
  const sending = { pendingSendDrafts: () => pending, pendingPreEnqueueDrafts: () => pending };
  link.connect({ ...Object(), ...sending, restoreDraft() {}, text: () => '' }, drafts.toRestore());
  return { drafts, conversation, changeSpace: () => listed.mockReturnValue(undefined) };
}

async function written(): Promise<string[]> {
  await new Promise((resolve) => setTimeout(resolve));
  return store.mock.calls.map(([{ draft }]) => draft);
}

test('a draft that was not touched outlasts a change of space, and a list that has not come yet', async () => {
  const { drafts, changeSpace } = open('half a thought');
  changeSpace();
  drafts.save();
  open().drafts.save();
  expect(await written()).toEqual(['half a thought']);
});

test("another device's newer draft outlasts a chat that was written in before", async () => {
  const { drafts, conversation } = open('mine');
  drafts.onEdit();
  drafts.save();
  await written();
  conversation.remoteExtra.draft = 'theirs';
  drafts.save();
  expect(await written()).toEqual(['', 'theirs']);
});

test.each<[string, UnsentEditorBlock[], string]>([
  ['all went out', [], ''],
  ['only a picture stayed behind', [{ type: 'attachment', id: 'picture' }], ''],
  ['the text stayed behind', [{ type: 'text', text: 'see this' }], 'see this'],
])('the draft of a send that ends in another space, when %s', async (_, unsentEditorBlocks, draft) => {
  const notify = vi.spyOn(currentImRuntime().conversationManager, 'notifyConversationListeners');
  const { drafts, changeSpace } = open('', [{ attemptId: 'a', draftText: 'see this' }]);
  const sendDraft = drafts.captureSendDraft();
  drafts.onEdit();
  drafts.save();
  expect(await written()).toEqual(['see this']);

  changeSpace();
  notify.mockClear();
  const outcome = { editorConsumed: true, consumedTopIds: [], unsentEditorBlocks, restoreSendTarget: false };
  drafts.onSendSettled({ attemptId: 'a', sendDraft, outcome, restoreFailed: unsentEditorBlocks.length > 0 });
  expect((await written()).at(-1)).toBe(draft);
  expect(notify).not.toHaveBeenCalled();
});
