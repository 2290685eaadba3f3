/*
 * Checks buildChatContext with plain objects, without a view model. The helpers fill in a full
 * input from the few fields that a test cares about, and the expected member line goes through the
 * same translation as the real one.
 */
import { expect, test } from 'vitest';
import { t } from '@/framework/text/i18n';
import { PlainTextContent } from '@/imClient/contents';
import { buildChatContext, type ChatContextInput } from './chatContext';

const said = (fromUID: string, text: string) => ({ fromUID, from: undefined, content: new PlainTextContent(text) });
const crowd = (size: number) => Array.from({ length: size }, (_, at) => ({ uid: `u${at}`, name: `P${at}` }));
const members = (names: string) => t('base.chatContext.members', { values: { names } });
const build = (input: Partial<ChatContextInput>) =>
  buildChatContext({ messages: [], subscribers: [], channelType: 2, loginUID: 'u0', self: {}, ...input });

test('a large group names only those who spoke, and quotes the last ten messages', () => {
  // Eleven messages, so "early" drops out of the quoted ten, yet its sender u7 is still named.
  const messages = [said('u7', 'early'), ...Array.from({ length: 10 }, (_, at) => said('u3', `${at}`))];
  const { memberContext, chatContext } = build({ subscribers: crowd(150), messages });
  expect(memberContext).toBe(members('P3，P7'));
  expect(chatContext?.split('\n')).toEqual(Array.from({ length: 10 }, (_, at) => `[u3]: ${at}`));
});

test('a real name counts only for a verified person, and a direct chat has no members', () => {
  const orgData = { real_name: 'Real', realname_verified: 1 };
  const subscribers = [
    { uid: 'bot', name: 'Bot', orgData: { ...orgData, real_name: 'Maker', robot: 1 } },
    { uid: 'bo', name: 'Bo', remark: 'Bo', orgData },
    { uid: 'gone', name: 'Gone', isDeleted: true },
  ];
  const self = { name: 'Me', realName: 'Unverified' };
  // The robot's real name is ignored, Bo's equal remark and name appear once, and the deleted
  // person is missing.
  expect(build({ subscribers, self })).toMatchObject({ memberContext: members('Bot，Real，Bo'), selfName: 'Me' });
  // toEqual treats undefined properties as absent, so every other field must be undefined here.
  expect(build({ subscribers, channelType: 1 })).toEqual({ channelType: 1 });
});
