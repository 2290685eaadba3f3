import { expect, test, vi } from 'vitest';
import { Listeners } from '@/imClient/listeners';
import { createUnreadCountObserver } from './countObserver';

test('every listener ends on the newest count, and the sources are heard only while there is one', () => {
  const source = new Listeners<[]>();
  const onError = vi.fn();
  let count = 0;
  const change = (to: number) => {
    count = to;
    source.emit();
  };
  const observer = createUnreadCountObserver({
    readCount: () => count,
    subscribeChanges: (onChange) => source.add(onChange),
    onError,
  });
  const heard: number[] = [];
  const removals = [
    observer.subscribe((unread) => {
      if (unread === 1) change(2);
      if (unread === 2) throw new Error('broken view');
    }),
    observer.subscribe((unread) => heard.push(unread)),
  ];

  change(1);
  expect([heard, onError.mock.calls.length]).toEqual([[0, 2], 1]);
  for (const remove of removals) remove();
  expect(source.isEmpty).toBe(true);
});
