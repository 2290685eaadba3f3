// @vitest-environment node
import { expect, it } from 'vitest';
import { MessageExtra } from '@/imClient/records';
import { isBroadcastLabel, normalizeMentionUid } from './mentions';
import { canReeditRevokedMessage, rebaseMentionEntitiesForBlock, restoreReeditableMessageBlocks } from './reedit';

it.each([
  ['ann', { revoke: true }, 1, true],
  ['ann', { revoke: true, revoker: 'admin' }, 1, false],
  ['bo', { revoke: true, revoker: 'ann' }, 1, false],
  ['ann', { revoke: false }, 1, false],
  ['ann', { revoke: true }, 0, false],
])('lets ann re-edit a message of %s with %j and %i blocks: %s', (fromUID, extra, length, allowed) => {
  const message = { fromUID, remoteExtra: Object.assign(new MessageExtra(), extra) };
  expect(canReeditRevokedMessage(message, 'ann', () => Array.from({ length }))).toBe(allowed);
});

it('restores the other blocks when one fails', async () => {
  const log: string[] = [];
  await restoreReeditableMessageBlocks(['a', 'b', 'c'], {
    restoreBlock: async (block) => (block === 'b' ? Promise.reject(new Error()) : log.push(block)),
    onBlockError: (block) => log.push(`failed ${block}`),
    onComplete: () => log.push('complete'),
  });
  expect(log).toEqual(['a', 'failed b', 'c', 'complete']);
});

it('gives a block the mentions that lie wholly inside it', () => {
  const entities = [9, 10, 17, 18].map((offset) => ({ uid: 'bo', offset, length: 3 }));
  const rebased = rebaseMentionEntitiesForBlock({ uids: ['bo'], entities }, 10, 10);
  expect(rebased).toMatchObject({ uids: [], entities: [{ offset: 0 }, { offset: 7 }] });
});

it("turns broadcasts into the composer's forms", () => {
  expect(['-1', 'all', '-3', 'bo'].map(normalizeMentionUid)).toEqual(['-2', '-2', '-3', 'bo']);
  expect(['EVERYONE', '所有AI', '所有人 '].map(isBroadcastLabel)).toEqual([true, true, false]);
});
