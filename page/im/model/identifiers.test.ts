// @vitest-environment node
import { expect, it } from 'vitest';
import { hasSpacePrefix, parseThreadChannelId } from '@/imClient/channelIds';
import { imDriveTransferSourceKey, isDriveTransferSupportedChannel } from './driveTransfer';

const prefix = `s${'0f'.repeat(16)}_`;

it.each([
  ['g____t', { groupNo: 'g', shortId: 't' }],
  ['g_____t', { groupNo: 'g', shortId: '_t' }],
  ['g____t____u', undefined],
  ['g___t', undefined],
])('parses the thread id %s', (id, parsed) => {
  expect(parseThreadChannelId(id)).toEqual(parsed);
});

it('knows a space prefix only by its exact form', () => {
  const ids = [`${prefix}bo`, prefix.replace('0', ''), prefix.replace('f', 'F'), `x${prefix}`];
  expect(ids.map(hasSpacePrefix)).toEqual([true, false, false, false]);
});

it.each([
  [1, `${prefix}b_o`, '1#b_o#9'],
  [1, prefix, `1#${prefix}#9`],
  [2, `${prefix}g`, `2#${prefix}g#9`],
])('keys a drive transfer from %i %s', (type, id, key) => {
  expect(imDriveTransferSourceKey(type, id, '9')).toBe(key);
});

it('offers the drive in person chats, groups and threads only', () => {
  expect([0, 1, 2, 3, 4, 5].filter(isDriveTransferSupportedChannel)).toEqual([1, 2, 5]);
});
