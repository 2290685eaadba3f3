// @vitest-environment node
import { describe, expect, it } from 'vitest';
import { setImChannelInfoCache } from '@/imClient/cache/channelInfo';
import { setImChannelSubscribersCache } from '@/imClient/cache/subscribers';
import { MessageContent, PlainTextContent, UploadContent } from '@/imClient/contents';
import { ImClient } from '@/imClient/ImClient';
import { Channel } from '@/imClient/records';
import { wireMessage } from '@/imClient/testing/fakeIm';
import { Convert } from './convert';
import { patchSdkDecodeForExternalFields } from './senderSpace';
import { wrapSendContentForInjection } from './sendInjection';

describe('service records', () => {
  it('become a message whose extra wins over its own revoke flag', () => {
    const json = wireMessage({
      ...{ message_idstr: '', message_id: 77, payload: undefined, revoke: 1, setting: 0x80 },
      message_extra: { revoke: 0, readed_at: 5000, content_edit: { type: 1, content: 'new' } },
      reactions: [{ uid: 'bo', emoji: '👍' }],
    });
    expect(Convert.toMessage(json, new ImClient())).toMatchObject({
      ...{ messageID: '77', contentType: 0, status: 'normal', setting: { receiptEnabled: true } },
      remoteExtra: { revoke: false, readedAt: new Date(5000), isEdit: true, contentEdit: { text: 'new' } },
      zunoReactions: [{ name: 'bo', isDeleted: 0 }],
    });
  });

  it('become channel information with defaults and every further field', () => {
    const user = {
      uid: 'bo',
      name: 'bo77',
      realname_verified: true,
      real_name: 'Bo Berg',
      category: 'system',
      mute: 1,
    };
    expect(Convert.userToChannelInfo({ ...user, extra: { name: 'stale', hobby: 'go' } })).toMatchObject({
      ...{ title: 'bo77', logo: 'users/bo/avatar', mute: true, top: false },
      orgData: {
        name: 'bo77',
        hobby: 'go',
        displayName: 'Bo Berg',
        realname_verified: 1,
        identitySize: { width: '18px' },
      },
    });
    expect(Convert.groupToChannelInfo({ group_no: 'g1', name: 'Design', remark: 'Mine', logo: '' })).toMatchObject({
      logo: 'groups/g1/avatar',
      orgData: { displayName: 'Mine', allow_no_mention: 1 },
    });
  });

  it("complete the sender's home space from the member record, then from the person", () => {
    const im = new ImClient();
    const orgData = { home_space_id: 'person', home_space_name: 'Blue Lab' };
    setImChannelInfoCache(im, { channel: new Channel('bo', 1), title: '', orgData });
    setImChannelSubscribersCache(im, new Channel('g1', 2), [
      { uid: 'bo', name: '', orgData: { home_space_id: 'member' } },
    ]);
    const homes = [{}, { from_home_space_id: 'own' }, { channel_id: 'bo', channel_type: 1 }]
      .map((fields) => Convert.toMessage(wireMessage(fields), im))
      .map((message) => `${message.from_home_space_id} ${message.from_home_space_name}`);
    expect(homes).toEqual(['member Blue Lab', 'own Blue Lab', 'person Blue Lab']);
  });

  it('keep the space fields of a quoted sender once the decoder is extended', () => {
    const im = new ImClient();
    patchSdkDecodeForExternalFields(im);
    const { decodeReply } = im.contents;
    patchSdkDecodeForExternalFields(im);
    const { reply } = im.contents.decode({ type: 1, reply: { from_uid: 'bo', from_is_external: 1 } });
    expect(reply).toMatchObject({ fromUID: 'bo', from_is_external: 1 });
    expect(im.contents.decodeReply).toBe(decodeReply);
  });
});

describe('content on its way out', () => {
  it('stays itself when there is nothing to add', () => {
    const content = new PlainTextContent('hi');
    expect(wrapSendContentForInjection(content, {})).toBe(content);
  });

  it('has an upload of its own in each group that it goes to', () => {
    const content = new UploadContent();
    const [first, second] = [wrapSendContentForInjection(content, {}), wrapSendContentForInjection(content, {})];
    first.url = 'in the first group';
    expect([second.url, content.url]).toEqual(['', '']);
  });

  it('carries space and mentions on the wire and in its JSON, leaving the original as it was', () => {
    const entities = [{ uid: 'bo', offset: 0, length: 3 }];
    const content = Object.assign(new PlainTextContent('@Bo'), { mention: { uids: ['bo'], entities } });
    const before = structuredClone(content);
    const sent = wrapSendContentForInjection(content, { spaceId: 'acme', mentionHumans: true });
    const expected = { type: 1, content: '@Bo', space_id: 'acme', mention: { entities, humans: 1 } };
    expect(sent.contentObj).toEqual(expected);
    expect(JSON.parse(new TextDecoder().decode(sent.encode()))).toMatchObject({
      ...expected,
      mention: { uids: ['bo'], humans: 1 },
    });
    expect(content).toEqual(before);
  });

  it('encodes what an upload writes later, for each target apart', () => {
    class Attachment extends UploadContent {
      override encodeJSON() {
        return { url: this.url };
      }
    }
    const content = new Attachment();
    const sent = wrapSendContentForInjection(content, { spaceId: 'acme' });
    sent.url = 'stored.pdf';
    expect(sent).toBeInstanceOf(UploadContent);
    expect([sent.encodePayload().url, sent.contentObj?.url, content.url]).toEqual(['stored.pdf', 'stored.pdf', '']);
  });

  it('takes the new space when it is forwarded, also without an encoding of its own', () => {
    const received = new ImClient().contents.decode({ type: 777, space_id: 'old' });
    const [forwarded, bare] = [received, new MessageContent()].map((content) =>
      wrapSendContentForInjection(wrapSendContentForInjection(content, { spaceId: 'between' }), { spaceId: 'new' }),
    );
    expect(forwarded?.encodePayload()).toEqual({ type: 777, space_id: 'new' });
    expect(bare?.encodePayload()).toEqual({ type: 0, space_id: 'new' });
    const toOutsider = wrapSendContentForInjection(received, { spaceId: '' });
    expect([toOutsider.encodePayload(), toOutsider.contentObj?.space_id]).toEqual([{ type: 777 }, undefined]);
  });
});
