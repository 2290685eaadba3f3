import { afterEach, expect, it } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { setCurrentImChannelInfoCache } from '@/framework/im/currentImChannels';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { resetApp, signInApp } from '@/framework/testing/testApp';
import { ThreadStatus } from '@/im/model/threads';
import {
  buildThreadChannelId,
  CHANNEL_TYPE_GROUP,
  CHANNEL_TYPE_PERSON,
  CHANNEL_TYPE_THREAD,
} from '@/imClient/channelIds';
import { Channel, type OrgData } from '@/imClient/records';
import { createZunoDocumentTitleController, resolveTitleMenuId } from './pageTitle';

afterEach(() => resetApp());

const group = (id: string) => new Channel(id, CHANNEL_TYPE_GROUP);
const threadOf = (groupNo: string) => new Channel(buildThreadChannelId(groupNo, 't1'), CHANNEL_TYPE_THREAD);

it.each<[string, number, Channel, OrgData?]>([
  ['a person', 1, new Channel('bo', CHANNEL_TYPE_PERSON)],
  ['a group', 1, group('loud')],
  ['an active thread', 1, threadOf('loud'), { thread: { status: ThreadStatus.Active } }],
  ['a thread that is not known yet', 1, threadOf('loud')],
  ['a muted group', 0, group('muted')],
  ['a thread of a muted group', 0, threadOf('muted')],
  ['an archived thread', 0, threadOf('loud'), { thread: { status: ThreadStatus.Archived } }],
  ['a group of another space', 0, group('far'), { space_id: 'there' }],
])('counts unread messages of %s as %i', (_, count, channel, orgData) => {
  signInApp({ uid: 'ann', token: 't', spaceId: 'here' });
  ZERuv.currentMenuId = 'chat';
  for (const id of ['loud', 'muted']) {
    const info = { channel: group(id), title: id, mute: id === 'muted', orgData: { space_id: 'here' } };
    setCurrentImChannelInfoCache(info);
  }
  if (orgData) setCurrentImChannelInfoCache({ channel, title: '', orgData });
  currentImRuntime().conversationManager.createEmptyConversation(channel).unread = 3;
  currentImRuntime().conversationManager.createEmptyConversation(new Channel('read', CHANNEL_TYPE_PERSON));

  const controller = createZunoDocumentTitleController();
  controller.start();
  controller.stop();
  expect(document.title).toBe(count ? '(1) 穗澜' : '穗澜');
});

it.each([
  ['/s/12', 'summary'],
  ['/s/share/ab/', 'summary'],
  ['/d/notes', 'docs'],
  ['/s/12/more', 'chat'],
  ['/s/', 'chat'],
])('titles %s after the menu %s', (path, id) => {
  expect(resolveTitleMenuId(path, 'chat')).toBe(id);
});
