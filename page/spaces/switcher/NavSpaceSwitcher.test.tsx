import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { type ComponentProps, StrictMode } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { spaceUnreadStore } from '@/chat/store/spaceUnreadStore';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp } from '@/framework/testing/testApp';
import { button, forbidCreatingSpaces, press } from '../testing/spaceScreens';
import { NavSpaceSwitcher } from './NavSpaceSwitcher';

afterEach(() => {
  cleanup();
  spaceUnreadStore.reset();
  resetApp();
});

const spaces = ['Acme', 'Blue', 'Coral'].map((name, index) => ({
  space_id: name.toLowerCase(),
  name,
  member_count: 5,
  max_users: index === 2 ? 9 : 0,
  role: 0,
}));

function showSwitcher(props: Partial<ComponentProps<typeof NavSpaceSwitcher>> = {}) {
  ZERuv.shared.currentSpaceId = 'acme';
  return render(<NavSpaceSwitcher spaces={spaces} currentSpaceId="acme" onSpaceSelect={() => {}} {...props} />, {
    wrapper: StrictMode,
  });
}

it('counts what is new in the other listed spaces, and shows totals only where nothing is new', () => {
  showSwitcher({
    newUnreadBySpace: { acme: 7, blue: 2, left: 40 },
    totalUnreadBySpace: { acme: 7, blue: 5, coral: 150 },
  });
  press('Switch organization, 2 new unread messages · Acme');
  expect(button('Acme 5 members')).toHaveAttribute('aria-current', 'true');
  expect(button('Blue 5 members')).toHaveAccessibleDescription('2 new unread messages');
  expect(button('Coral 5/9 members')).toHaveAccessibleDescription('150 unread messages');
  expect(screen.getAllByRole('img').map((badge) => badge.textContent)).toEqual(['2', '99+']);
});

it.each<[string, (unmount: () => void) => void, object]>([
  ['stays open', () => {}, { blue: 1 }],
  ['closes on Escape', () => fireEvent.keyDown(document, { key: 'Escape' }), {}],
  ['closes on a row', () => press(/^Coral/), {}],
  ['goes with the rail', (unmount) => unmount(), {}],
])('has these new counts when the flyout %s', (_, step, news) => {
  spaceUnreadStore.recordIncoming('blue', 'message-1');
  const countAnew = vi.fn();
  ZERuv.mittBus.on('conversations-outdated', countAnew);
  const { unmount } = showSwitcher();
  press(/^Switch organization/);
  expect(countAnew).toHaveBeenCalledOnce();
  step(unmount);
  const { newBySpace, totalBySpace } = spaceUnreadStore.getSnapshot();
  expect([newBySpace, totalBySpace]).toEqual([news, { blue: 1 }]);
});

it("stores the current space's total, but not that of a space which is already taking over", async () => {
  spaceUnreadStore.setTotal('acme', 3);
  showSwitcher();
  expect(spaceUnreadStore.getSnapshot().totalBySpace).toEqual({});

  act(() => spaceUnreadStore.setTotal('acme', 3));
  ZERuv.shared.currentSpaceId = 'blue';
  await act(async () => ZERuv.mittBus.emit('conversation-list-refreshed'));
  expect(spaceUnreadStore.getSnapshot().totalBySpace).toEqual({ acme: 3 });
});

it('offers only the entries that the host and the service allow', () => {
  const onCreateSpace = vi.fn();
  showSwitcher({ onCreateSpace });
  press('Switch organization · Acme');
  expect(screen.queryByRole('button', { name: /Join new|management/ })).toBeNull();
  press('Create organization');
  expect(onCreateSpace).toHaveBeenCalledOnce();
  expect(screen.queryByRole('dialog')).toBeNull();

  press('Switch organization · Acme');
  forbidCreatingSpaces();
  expect(screen.queryByRole('separator')).toBeNull();
  expect(screen.queryByRole('button', { name: 'Create organization' })).toBeNull();
});
