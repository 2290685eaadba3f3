/*
 * Tests the relation check on its own, and the group title through a fake host that `showTitle`
 * wraps around it. Each test decides what `getContext` answers, moves the fake clock with `pass`,
 * and then looks at the calls the host received and at the buttons on screen. Time moves only
 * through `pass`, so a test has to call it after an action before it can see what a promise or a
 * timer brought about.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { t } from '@/framework/text/i18n';
import { WorkspaceGroupTitle } from './WorkspaceGroupTitle';
import {
  isWorkspaceGroupContext,
  type WorkspaceGroupContext,
  type WorkspaceGroupHost,
  WorkspaceGroupProvider,
  WorkspaceGroupReadUnavailable,
} from './workspaceGroupHost';

const group = { channelId: 'design', channelType: 2 };
const relation: WorkspaceGroupContext = {
  ...group,
  projectId: 'p1',
  projectName: 'Trail maps',
  groupName: 'Design',
  linkedBy: 'ann',
  linkedByName: 'Ann Lee',
  source: 'linked_existing',
  canOpen: true,
  canManage: true,
  isAllMemberGroup: false,
};

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

/**
 * Even with 0 ms this lets settled promises run their callbacks, and `act` has React render the
 * outcome before the next expectation.
 */
const pass = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms));
const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name });
const openButton = () => button(t('base.workspaceGroup.open', { values: { name: 'Trail maps' } }));
const focusWindow = () => fireEvent(window, new Event('focus'));

async function showTitle(getContext: WorkspaceGroupHost['getContext'], channelType = 2) {
  const host = {
    getContext: vi.fn(getContext),
    subscribe: vi.fn<WorkspaceGroupHost['subscribe']>(() => () => {}),
    open: vi.fn<WorkspaceGroupHost['open']>(async () => {}),
    manage: vi.fn<WorkspaceGroupHost['manage']>(async () => {}),
  };
  render(
    <WorkspaceGroupProvider value={host}>
      <WorkspaceGroupTitle channelId="design" channelType={channelType}>
        Design
      </WorkspaceGroupTitle>
    </WorkspaceGroupProvider>,
  );
  await pass();
  // Plays the host's part by calling the listener from the first `subscribe` call. If the title
  // never subscribed, nothing happens.
  const notify = (changed?: typeof group) => act(() => host.subscribe.mock.calls[0]?.[0](changed));
  return { ...host, notify };
}

// Each case spoils one field of a valid relation. A missing `linkedBy` would pass, but null
// doesn't, and a space falls outside the printable range `!` to `~`. The long name is one
// character over the limit of 256, and 1 is refused because a flag has to be a real boolean.
it.each([
  { channelId: 'launch' },
  { linkedBy: 'a b' },
  { linkedBy: null },
  { projectName: 'maps\u202e' },
  { projectName: ' ' },
  { linkedByName: 'x'.repeat(257) },
  { source: 'other' },
  { canOpen: 1 },
])('refuses a relation with %j', (fields) => {
  expect(isWorkspaceGroupContext({ ...relation, ...fields }, group)).toBe(false);
});

it('never asks about a person', async () => {
  const host = await showTitle(async () => relation, 1);
  expect(host.getContext).not.toHaveBeenCalled();
});

it('manages a relation and reloads it; a failed opening says so and blocks both until Retry', async () => {
  const host = await showTitle(async () => relation);
  fireEvent.click(button(t('base.workspaceGroup.details')));
  fireEvent.click(button(t('base.workspaceGroup.manage')));
  await pass();
  const presentation = { linkedBy: 'ann', linkedByName: 'Ann Lee' };
  expect(host.manage).toHaveBeenCalledWith({ ...group, projectId: 'p1', presentation });
  // The first read came with rendering, the second has to follow the managing.
  expect(host.getContext).toHaveBeenCalledTimes(2);

  host.open.mockRejectedValue(new Error('gone'));
  fireEvent.click(openButton());
  await pass();
  expect(screen.getByRole('alert').textContent).toContain(t('base.workspaceGroup.openFailed'));
  expect([openButton().disabled, button(t('base.workspaceGroup.manage')).disabled]).toEqual([true, true]);

  fireEvent.click(button(t('base.workspaceGroup.retry')));
  await pass();
  expect(openButton().disabled).toBe(false);
});

it('offers no managing of an all-member group', async () => {
  await showTitle(async () => ({ ...relation, isAllMemberGroup: true }));
  fireEvent.click(button(t('base.workspaceGroup.details')));
  expect(screen.getByRole('dialog').textContent).toContain(t('base.workspaceGroup.systemManaged'));
  expect(screen.queryByRole('button', { name: t('base.workspaceGroup.manage') })).toBeNull();
});

it('retries a missing scope in silence, and after the third retry waits for the user', async () => {
  const host = await showTitle(() => Promise.reject(new WorkspaceGroupReadUnavailable('scope')));
  focusWindow();
  await pass(6999);
  // By 6,999 ms there are three reads, the first and two retries, and the early focus has added
  // none. No button may give the failure away yet.
  expect([host.getContext.mock.calls.length, screen.queryByRole('button')]).toEqual([3, null]);

  await pass(1);
  await pass(400);
  focusWindow();
  // Four reads are the first and three retries; a fifth would mean that the focus had started one.
  expect(host.getContext).toHaveBeenCalledTimes(4);
  host.getContext.mockResolvedValue(relation);
  fireEvent.click(button(`${t('base.workspaceGroup.loadFailed')} ${t('base.workspaceGroup.retry')}`));
  await pass();
  expect(openButton().disabled).toBe(false);
});

it('gives up on a silent host after 20 s, and asks once more for all the notices that came meanwhile', async () => {
  const host = await showTitle(() => new Promise(() => {}));
  await pass(399);
  expect(screen.queryByRole('button')).toBeNull();
  await pass(1);
  expect(button(t('base.workspaceGroup.refreshing')).disabled).toBe(true);

  // Two notices concern this group and one another group, all while the first read still hangs.
  for (const changed of [group, group, { ...group, channelId: 'launch' }]) host.notify(changed);
  host.getContext.mockResolvedValue(null);
  await pass(30_000);
  // Two entries mean exactly two reads: the one that hung has been aborted, and a single one
  // stands for all the notices.
  expect(host.getContext.mock.calls.map(([, signal]) => signal.aborted)).toEqual([true, false]);
  expect(screen.queryByRole('button')).toBeNull();
});
