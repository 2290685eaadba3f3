/*
 * Checks that following one share twice at the same moment asks the service once and opens one
 * page, which is the summary itself or its shared copy depending on what the service says of
 * access.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp } from '@/framework/testing/testApp';
import { envelope, stubSummary } from '../service/testing/stubSummary';
import { openSummaryShareDetail } from './openFromOutside';

afterEach(() => resetApp());

/** Follows the same card twice, as a double click does. */
async function openTwice(sourceAccessible: boolean) {
  const snapshot = { task_id: 7, space_id: 'lab', title: 'Notes', content: '' };
  const requests = stubSummary(() => envelope({ source_accessible: sourceAccessible, snapshot }));
  ZERuv.route.register('/summary/detail', ({ taskId }: { taskId: number }) => `task ${taskId}`);
  ZERuv.route.register('/summary/share', ({ shareId }: { shareId: string }) => `share ${shareId}`);
  const opened = vi.spyOn(ZERuv.routeRight, 'replaceToRoot');
  ZERuv.enterSpace = vi.fn((_, proceed) => proceed());
  ZERuv.switchToMenuById = vi.fn((_, proceed) => proceed?.());
  // Starting outside the summaries makes the opening go through the switch of menus.
  ZERuv.currentMenuId = 'chat';
  await Promise.all([openSummaryShareDetail('abc', 'acme'), openSummaryShareDetail('abc', 'acme')]);
  // The page sits two wrappers deep in the frame, so the children are taken twice below. Another
  // layer in the frame would need another step.
  const inner = (view: unknown) => (view as { props: { children: unknown } }).props.children;
  const pages = opened.mock.calls.map(([frame]) => inner(inner(frame)));
  const spaces = vi.mocked(ZERuv.enterSpace).mock.calls.map(([spaceId]) => spaceId);
  return { asked: requests.length, pages, spaces, path: ZERuv.route.currentPath };
}

// With access, the snapshot's space 'lab' is preferred to the 'acme' that was passed, and the path
// isn't touched. The copy is opened in 'acme' and gets a path of its own.
it.each([
  ['itself where the user may see it', true, { pages: ['task 7'], spaces: ['lab'], path: '/' }],
  ['as the copy for anybody else', false, { pages: ['share abc'], spaces: ['acme'], path: '/s/share/abc' }],
])('opens a shared summary once: %s', async (_, sourceAccessible, opened) => {
  expect(await openTwice(sourceAccessible)).toEqual({ asked: 1, ...opened });
});
