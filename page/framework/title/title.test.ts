// @vitest-environment node
import { expect, it, vi } from 'vitest';
import { buildDocumentTitle } from './documentTitle';
import { TitleContextStore } from './titleContextStore';

// A parent without a primary title is not shown, so the fallback takes the head, as it does for a
// blank primary. 99 is the last count written exactly, and fractions are rounded down.
it.each([
  [3, { primaryTitle: ' Alice ', parentTitle: 'Team' }, '(3) Team > Alice - 穗澜'],
  [5.7, { primaryTitle: 'Week 1', moduleTitle: 'Summary' }, '(5) Week 1 - Summary - 穗澜'],
  [99, { parentTitle: 'Team' }, '(99) Chats - 穗澜'],
  [100, { primaryTitle: ' ' }, '(99+) Chats - 穗澜'],
  [-1, undefined, 'Chats - 穗澜'],
  [Number.POSITIVE_INFINITY, undefined, 'Chats - 穗澜'],
])('writes %s unread with %j as "%s"', (unreadConversationCount, context, title) => {
  expect(buildDocumentTitle({ unreadConversationCount, context, fallbackTitle: 'Chats' })).toBe(title);
});

it('lets a page that leaves clear only its own context', () => {
  const store = new TitleContextStore();
  const [leaving, arriving, listener] = [{}, {}, vi.fn()];
  store.subscribe(listener);

  store.set('chat', { primaryTitle: 'Ann' }, leaving);
  // Same owner and same texts, so nothing is stored and no listener is called.
  store.set('chat', { primaryTitle: 'Ann' }, leaving);
  expect(listener).toHaveBeenCalledTimes(1);

  // Equal texts from another owner still replace the entry. Otherwise the leaving page would
  // remain its owner, and its clear would remove the title of the arriving one.
  store.set('chat', { primaryTitle: 'Ann' }, arriving);
  store.clear('chat', leaving);
  expect(store.get('chat')).toEqual({ primaryTitle: 'Ann' });

  store.clear('chat', arriving);
  expect(store.get('chat')).toBeUndefined();
  // The first set, the change of owner and the last clear.
  expect(listener).toHaveBeenCalledTimes(3);
});
