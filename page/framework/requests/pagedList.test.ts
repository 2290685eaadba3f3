/*
 * Drives a `PagedList` with a source whose promises stay pending until the test settles them, so
 * answers arrive in a chosen order. Requests are numbered by position in `asked`, and an index
 * such as `asked[2]` therefore also proves which call made the request. Changes elsewhere are
 * played by emitting on the bus that the list subscribes to in `start`.
 */
import { expect, test, vi } from 'vitest';
import { bus } from '../app/bus';
import { PagedList } from './pagedList';

type Page = { items: string[]; next?: number };

function manualSource() {
  const asked: ({ cursor?: number } & PromiseWithResolvers<Page>)[] = [];
  const source = (cursor?: number) => {
    // A promise runs its executor at once, so `settle` is filled before the push below spreads it.
    let settle!: Pick<PromiseWithResolvers<Page>, 'resolve' | 'reject'>;
    const promise = new Promise<Page>((resolve, reject) => {
      settle = { resolve, reject };
    });
    asked.push({ cursor, promise, ...settle });
    return promise;
  };
  return { asked, source };
}

/** Its first page is there, and there is another. */
async function startedList() {
  const list = new PagedList<string>((item) => item);
  const { asked, source } = manualSource();
  const first = list.start(source);
  asked[0]?.resolve({ items: ['a', 'b'], next: 2 });
  await first;
  return { list, asked };
}

test('a failed page is asked again and never skipped, and an item that moved to the next page stays once', async () => {
  const { list, asked } = await startedList();

  const second = list.loadMore();
  // The first call has already set the status to `loading`, so this one asks for nothing.
  void list.loadMore();
  asked[1]?.reject(new Error('offline'));
  await second;
  // After a failure this does nothing either, which leaves `asked[2]` to `retry`.
  await list.loadMore();
  expect(list.getSnapshot()).toMatchObject({ items: ['a', 'b'], status: 'failed', step: 'more' });

  const again = list.retry();
  asked[2]?.resolve({ items: ['b', 'c'] });
  await again;
  expect(asked.map(({ cursor }) => cursor)).toEqual([undefined, 2, 2]);
  expect(list.getSnapshot()).toMatchObject({ items: ['a', 'b', 'c'], status: 'idle', hasMore: false });
});

test('a change elsewhere while the next page loads costs no page that is in view', async () => {
  const { list, asked } = await startedList();

  void list.loadMore();
  // The renewal overtakes `asked[1]` and rereads from the top: one item is fewer than the two in
  // view, so it goes on to cursor 1.
  bus.emit('vz:outdated');
  asked[2]?.resolve({ items: ['b'], next: 1 });
  await vi.waitFor(() => expect(asked).toHaveLength(4));
  asked[3]?.resolve({ items: ['c'], next: 2 });
  await vi.waitFor(() => expect(list.getSnapshot()).toMatchObject({ items: ['b', 'c'], status: 'idle' }));

  void list.loadMore();
  await vi.waitFor(() => expect(asked).toHaveLength(5));
  bus.emit('vz:outdated');
  // This renewal had overtaken a loading next page, so its failure is shown as that page's and
  // `retry` can ask again.
  asked[5]?.reject(new Error('offline'));
  await vi.waitFor(() =>
    expect(list.getSnapshot()).toMatchObject({ items: ['b', 'c'], status: 'failed', step: 'more' }),
  );
  list.clear();
});

test('the next page waits for every change elsewhere, or would hide the last one', async () => {
  const { list, asked } = await startedList();

  bus.emit('vz:outdated');
  const next = list.loadMore();
  bus.emit('vz:outdated');
  asked[1]?.resolve({ items: ['a', 'b'], next: 2 });
  // A macrotask lets all settled promises run on. `loadMore` must still be waiting, now for the
  // second renewal.
  await new Promise((resolve) => setTimeout(resolve));
  expect(asked).toHaveLength(3);
  asked[2]?.resolve({ items: ['b'] });
  await next;
  expect(list.getSnapshot()).toMatchObject({ items: ['b'], status: 'idle', hasMore: false });
  list.clear();
});

test('neither the answer nor the failure of an overtaken request counts', async () => {
  const list = new PagedList<string>((item) => item);
  const { asked, source } = manualSource();
  const requests = [list.start(source), list.start(source), list.start(source)];
  // Answers come in reverse order, so both older ones arrive after the list is settled.
  asked[2]?.resolve({ items: ['new'] });
  asked[1]?.reject(new Error('late'));
  asked[0]?.resolve({ items: ['old'], next: 2 });
  await Promise.all(requests);
  expect(list.getSnapshot()).toMatchObject({ items: ['new'], status: 'idle', hasMore: false });

  const dropped = list.start(source);
  list.clear();
  asked[3]?.resolve({ items: ['other space'] });
  await dropped;
  expect(list.getSnapshot().items).toEqual([]);
});
