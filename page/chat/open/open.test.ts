/*
 * Tests the helpers behind the opening of a conversation: how load options become a sync request,
 * which view a message is sent through, how search hits turn into previews, and which openings are
 * tracked. The functions are called directly and nothing is drawn. Much of the tested code reads
 * shared state on `ZERuv`, hence the reset after each test.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { connectApp, resetApp } from '@/framework/testing/testApp';
import { CommonDataSource } from '@/im/sources/commonDataSource';
import { PullMode } from '@/imClient/frames';
import { Channel } from '@/imClient/records';
import { createLegacyChatRuntime, toSyncOptions } from './chatRuntime';
import { trackPageOpened } from './openingAnalytics';
import { previewOfFileHit, previewOfMediaHit } from './searchPreview';

afterEach(() => resetApp());

describe('the chat runtime', () => {
  // The second row shows that `older` wins over `newer` and that a text anchor is read as a
  // number. In the third, a limit of 0 is kept. The last has no count, so it gets the configured
  // page size and no pull mode.
  it.each([
    [{ older: 20, anchor: 1 }, 0, 20, PullMode.down],
    [{ older: 20, newer: 10, anchor: '100' }, 99, 20, PullMode.down],
    [{ newer: 0, anchor: 7 }, 7, 0, PullMode.up],
    [{ around: 31, anchor: 100 }, 85, 31, PullMode.up],
    [{ around: 30, anchor: 10 }, 0, 30, PullMode.up],
    [{ anchor: 'x' }, 0, 30, undefined],
  ])('asks for the page %j', (options, startMessageSeq, limit, pullMode) => {
    // `toSyncOptions` does not set `endMessageSeq`; the 0 comes from `SyncMessageOptions` itself.
    expect(toSyncOptions(options)).toEqual({ startMessageSeq, endMessageSeq: 0, limit, pullMode });
  });

  it('sends through the view bound last, also when an older one unbinds later', async () => {
    const { client, bindConversationContext } = createLegacyChatRuntime();
    const send = () => client.messages.sendMessage({}, { channelId: 'bo', channelType: 1 });
    const unbindOld = bindConversationContext({ sendMessage: async () => 'old' });
    // Answers with the channel it was given, which also shows that the adapter has converted the
    // client's reference into a `Channel`.
    const unbindNew = bindConversationContext({ sendMessage: async (_, channel) => channel });
    unbindOld();
    expect(await send()).toEqual(new Channel('bo', 1));
    unbindNew();
    await expect(send()).rejects.toThrow('requires a mounted ConversationWindow');
  });
});

describe('the preview of a search hit', () => {
  const channel = new Channel('launch', 2);
  beforeEach(() => {
    connectApp('https://api.test/v1/');
    ZERuv.dataSource.commonDataSource = new CommonDataSource();
  });

  it('makes a stored path absolute and never takes a script for an address', () => {
    // The hit names no channel, so both source fields must come from the searched one, and the
    // extension is expected in lower case.
    const stored = previewOfFileHit({ file: { name: 'A.PNG', url: 'file/preview/a.png' } }, channel);
    expect(stored).toMatchObject({ extension: 'png', sourceChannelId: 'launch', sourceChannelType: 2 });
    expect(stored?.url).toMatch(/^https?:\/\/.+\/a\.png$/);

    const script = 'javascript:alert(1)';
    const file = previewOfFileHit({ file: { previewUrl: script, downloadUrl: script } }, channel);
    const video = previewOfMediaHit({ kind: 'video', media: { url: script, thumbUrl: script } }, channel);
    // The pattern accepts a web address or nothing at all; `?? ''` covers the optional fields,
    // which are undefined when no address is usable.
    for (const address of [file?.url, file?.downloadUrl, video?.url, video?.posterUrl]) {
      expect(address ?? '').toMatch(/^(https?:|$)/);
    }
  });

  // In the first row the dot in the query must not count as an extension, so `mp4` stays. In the
  // second the fragment is cut off and the address's own extension replaces `jpg`. In the third a
  // video has only a thumbnail, which must not become its address.
  it.each([
    [
      { kind: 'video', messageSeq: 7, media: { url: 'https://f.test/v?x=a.b' } },
      'video-7.mp4',
      'https://f.test/v?x=a.b',
    ],
    [
      { kind: 'image', media: { thumbUrl: 'https://f.test/t.WEBP#1' } },
      'image-preview.webp',
      'https://f.test/t.WEBP#1',
    ],
    [{ kind: 'video', messageId: '9', media: { thumbUrl: 'https://f.test/t.jpg' } }, 'video-9.mp4', ''],
  ])('names and finds %j', (hit, name, url) => {
    expect(previewOfMediaHit(hit, channel)).toMatchObject({ name, url });
  });
});

it('counts an opened thread unless its panel has, and the bot father with the way that led there', () => {
  const track = vi.spyOn(Zoz.shared, 'track');
  ZERuv.shared.pendingSubchannelOpenTracked = 'g____t';
  ZERuv.shared.pendingBotfatherOpenEntry = 'contacts';
  // The note matches the first opening and is used up by it, so only the second one is tracked.
  for (const id of ['g____t', 'g____t']) trackPageOpened(new Channel(id, 5));
  // The first ID uses up the note `contacts`, so the second falls back to `conversation`. The
  // third is not tracked, because `botfather` must begin the ID or follow an underscore.
  for (const id of ['s1_botfather', 'botfather', 'notbotfather']) trackPageOpened(new Channel(id, 1));

  expect(track.mock.calls).toEqual([
    ['subchannel_opened', { channel_id: 'g', subchannel_id: 't' }],
    ['botfather_opened', { source: 'contacts' }],
    ['botfather_opened', { source: 'conversation' }],
  ]);
});
