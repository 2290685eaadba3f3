// @vitest-environment node
import { IDBFactory, IDBKeyRange } from 'fake-indexeddb';
import { expect, test, vi } from 'vitest';
import {
  eraseForgottenFiles,
  eraseKeptFiles,
  hasKeptFiles,
  keepFiles,
  lookForKeptFiles,
  restoreKeptFiles,
} from './keptFiles';

test('files come back once, each to its chat, until their user signs out or has been away for a month', async () => {
  vi.stubGlobal('indexedDB', new IDBFactory());
  vi.stubGlobal('IDBKeyRange', IDBKeyRange);
  const restored = async (channelKey: string) => {
    const addAttachment = vi.fn();
    // `isLive` has to be true, or the restore returns before it hands over or deletes anything.
    await restoreKeptFiles(channelKey, { ...Object(), isLive: true, addAttachment });
    // Each call holds a list of arguments, and the argument is itself a list of files, so two
    // levels are flattened. The sizes 1 and 2 then tell the files apart.
    return addAttachment.mock.calls.flat(2).map(({ size }) => size);
  };
  const [short, long] = [new File(['1'], 'short'), new File(['12'], 'long')];
  // A function can't be cloned into IndexedDB, so storing it fails, while the other files must
  // still arrive.
  const unstorable = Object(() => {});
  await Promise.all([
    keepFiles('ann/acme/bo:1', [unstorable]),
    keepFiles('ann/acme/launch:2', [short]),
    // Just being handed over to its upload.
    keepFiles('ann/acme/launch:2', [short]),
    keepFiles('ann/acme/bo:1', [long]),
  ]);
  // The user is matched at the start of the key, so "bo" must not erase "ann/acme/bo:1", where
  // that name is the chat.
  await eraseKeptFiles('bo');
  await eraseForgottenFiles();
  await lookForKeptFiles();
  expect(['ann', 'bo'].map(hasKeptFiles)).toEqual([true, false]);
  expect([await restored('ann/acme/launch:2'), await restored('ann/acme/launch:2')]).toEqual([[1], []]);
  expect(await restored('ann/acme/bo:1')).toEqual([2]);
  expect(hasKeptFiles('ann')).toBe(false);

  await keepFiles('ann/acme/bo:1', [new File(['3'], 'next')]);
  await eraseKeptFiles('ann');
  expect(await restored('ann/acme/bo:1')).toEqual([]);

  await keepFiles('ann/acme/bo:1', [new File(['4'], 'last')]);
  // Files are kept for 30 days by the time in their key, so 31 days later this one is due.
  vi.setSystemTime(Date.now() + 31 * 24 * 60 * 60 * 1000);
  await eraseForgottenFiles();
  expect(await restored('ann/acme/bo:1')).toEqual([]);
});
