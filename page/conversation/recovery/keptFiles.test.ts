// @vitest-environment node
import { IDBFactory, IDBKeyRange } from 'fake-indexeddb';
import { expect, onTestFinished, test, vi } from 'vitest';
import { eraseKeptFiles, keepWatchedFiles, restoreKeptFiles, watchFiles } from './keptFiles';

test('files come back once, each to its chat, and only until another user signs in', async () => {
  vi.stubGlobal('indexedDB', new IDBFactory());
  vi.stubGlobal('IDBKeyRange', IDBKeyRange);
  const restored = async (channelKey: string) => {
    const addAttachment = vi.fn();
    await restoreKeptFiles(channelKey, { ...Object(), isLive: true, addAttachment });
    return addAttachment.mock.calls.flat(2).map(({ size }) => size);
  };
  const [short, long] = [new File(['1'], 'short'), new File(['12'], 'long')];
  const unstorable = Object(() => {});
  onTestFinished(watchFiles(() => [[unstorable, 'ann/acme/bo:1']]));
  onTestFinished(watchFiles(() => [[short, 'ann/acme/launch:2']]));
  onTestFinished(
    watchFiles(() => [
      [short, 'ann/acme/launch:2'],
      [long, 'ann/acme/bo:1'],
    ]),
  );

  await keepWatchedFiles();
  await eraseKeptFiles('ann');
  expect([await restored('ann/acme/launch:2'), await restored('ann/acme/launch:2')]).toEqual([[1], []]);
  expect(await restored('ann/acme/bo:1')).toEqual([2]);

  await keepWatchedFiles();
  await eraseKeptFiles('bo');
  expect(await restored('ann/acme/bo:1')).toEqual([]);
});
