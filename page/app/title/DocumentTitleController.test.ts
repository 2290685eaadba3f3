// @vitest-environment node
import { expect, it, vi } from 'vitest';
import { ListenerList } from '@/framework/registry/listenerList';
import { TitleContextStore } from '@/framework/title/titleContextStore';
import { DocumentTitleController, type DocumentTitleOptions } from './DocumentTitleController';

/**
 * Starts a controller on a fake window title that records each write. The first drawing has
 * already happened when this returns, and a test can replace any option.
 */
function start(options: Partial<DocumentTitleOptions> = {}) {
  const written: string[] = [];
  const changes = new ListenerList();
  const contexts = new TitleContextStore();
  const count = vi.fn(() => 0);
  const controller = new DocumentTitleController({
    target: {
      // Answers the last title written, since the controller compares with it before it writes.
      get title() {
        return written.at(-1) ?? '';
      },
      set title(title) {
        written.push(title);
      },
    },
    contexts,
    getActiveMenu: () => ({ id: 'chat', title: 'Chats' }),
    getUnreadConversationCount: count,
    // A menu that does not change: it reports nothing and has nothing to remove.
    subscribeActiveMenu: () => () => {},
    subscribeUnreadChanges: (onChange) => changes.add(onChange),
    ...options,
  });
  controller.start();
  return { controller, written, changes, contexts, count };
}

/**
 * A timer runs after the queued microtasks, so a scheduled drawing is done by then.
 */
const nextTurn = () => new Promise((resolve) => setTimeout(resolve));

it('counts once for a burst of changes, and writes only a title that differs', async () => {
  const { written, changes, contexts, count } = start();
  await nextTurn();
  // Forgets the counts made by the start and the restore, so that the burst is measured alone.
  count.mockClear().mockReturnValue(2);
  for (let change = 0; change < 10; change++) changes.call();
  contexts.set('chat', { primaryTitle: 'Release', parentTitle: 'Team' }, {});
  // The active menu is 'chat', so this context triggers a change but does not reach the title.
  contexts.set('summary', { primaryTitle: 'Elsewhere' }, {});
  await nextTurn();
  expect(count).toHaveBeenCalledOnce();

  // Draws once more with the same result, so no third title is written.
  changes.call();
  await nextTurn();
  expect(written).toEqual(['Chats - 穗澜', '(2) Team > Release - 穗澜']);
});

it('names nothing while nobody is signed in', () => {
  // Needs no waiting, as the start draws at once. The count of 4 stays out of the title.
  expect(start({ getIsLoggedIn: () => false, getUnreadConversationCount: () => 4 }).written).toEqual(['穗澜']);
});

it('draws again after the restore, but nothing after a stop', async () => {
  const { controller, written, changes, count } = start({ restoreUnreadState: async () => {} });
  // The start has drawn with 0. The restore ends in a later microtask, whose drawing finds 1.
  count.mockReturnValue(1);
  await nextTurn();
  count.mockReturnValue(2);
  changes.call();
  // The change has already queued a drawing. It finds its run gone and writes nothing, so the 2
  // does not appear.
  controller.stop();
  await nextTurn();
  expect(written).toEqual(['Chats - 穗澜', '(1) Chats - 穗澜']);
});
