/*
 * Opens and closes conversations through the shared endpoints and reads from the pane's text which
 * page stands there and at which message. openWindow makes the rerender of an empty pane the slot
 * for replaced pages, so they really mount, and their ref tells the opener so. setUnread decides
 * which unread messages the opener counts back from, and holdUnfinished makes leaving the pane
 * wait.
 */
import { act, render } from '@testing-library/react';
import { useImperativeHandle } from 'react';
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import { Channel, ImConversation, Message } from '@/imClient/records';
import { subscribeBus } from '../app/bus';
import { ZERuv } from '../app/ZERuv';
import { currentImRuntime } from '../im/currentImRuntime';
import { holdUnfinished } from '../leaving/testing/holdUnfinished';
import { resetApp } from '../testing/testApp';
import type { ConversationPageProps, ShowConversationOptions } from './conversationOpener';

const [A, B] = [new Channel('a', 1), new Channel('b', 1)];

afterEach(() => resetApp());

/**
 * Calls back at once, so a commit on a page that stays has run by the time show returns.
 */
const updateWorkspaceEmbedding = vi.fn((_, onShown?: () => void) => onShown?.());
const locateMessage = vi.fn();

function Page({ ref, channel, initLocateMessageSeq }: ConversationPageProps) {
  // The opener counts a page as open only while it has this handle; without it every show would
  // take the way of a new page.
  useImperativeHandle(ref, () => ({ updateWorkspaceEmbedding, locateMessage }));
  return <p>{`${channel.channelID} at ${initLocateMessageSeq}`}</p>;
}

function openWindow() {
  updateWorkspaceEmbedding.mockClear();
  const pane = render(null);
  ZERuv.routeRight.setReplaceToRoot = pane.rerender;
  ZERuv.endpoints.registerConversationPage({ Page, canSearch: () => true });
  const show = (channel: Channel, options?: ShowConversationOptions) =>
    ZERuv.endpoints.showConversation(channel, options);
  return { show, page: () => pane.container.firstChild };
}

function setUnread(unread: number, lastSeq: number, extra = {}) {
  const im = currentImRuntime();
  const lastMessage = Object.assign(new Message(A), { messageSeq: lastSeq });
  const conversation = Object.assign(new ImConversation(im, A), { unread, lastMessage, extra });
  vi.spyOn(im.conversationManager, 'findConversation').mockReturnValue(conversation);
}

it('from another menu, the conversation clicked last stays open', () => {
  vi.useFakeTimers();
  const { show, page } = openWindow();
  ZERuv.currentMenuId = 'contacts';
  ZERuv.switchToMenuById = (id, afterSwitch) => {
    ZERuv.currentMenuId = id;
    afterSwitch?.();
  };
  // A switches the menu and waits 50 ms. B finds the chat menu already there, but has to queue
  // behind A, or A would replace it when the time is up.
  show(A);
  show(B);
  expect(page()).toBeNull();

  act(() => void vi.advanceTimersByTime(50));
  expect([ZERuv.currentMenuId, ZERuv.shared.openChannel, page()?.textContent]).toEqual(['chat', B, 'b at 0']);
});

it('a menu switch that a guard holds back does not block later conversations', () => {
  const { show, page } = openWindow();
  // It never calls afterSwitch, so A doesn't enter the queue, and B has nothing to wait for.
  ZERuv.switchToMenuById = () => {};
  show(A);
  ZERuv.currentMenuId = 'chat';
  show(B);
  expect(page()).toHaveTextContent('b at 0');
});

// 3 unread of 20 leave 20 - 3 = 17 as the last one read. 25 can't be counted back from 20, which
// gives 0, and a position asked for goes before the count.
it.each([
  [3, undefined, 'a at 17'],
  [25, undefined, 'a at 0'],
  [3, 5, 'a at 5'],
])('with %i of 20 unread and the position %s asked for, opens %s', (unread, initLocateMessageSeq, expected) => {
  const { show, page } = openWindow();
  setUnread(unread, 20);
  show(A, { initLocateMessageSeq });
  expect(page()).toHaveTextContent(expected);
});

it('leaves the place to the conversation when messages of another space follow the unread ones', () => {
  const { show, page } = openWindow();
  // The counts agree, so it is spaceLastMessage alone that turns 17 into 0.
  setUnread(3, 20, { spaceUnread: 3, spaceLastMessage: new Message(A) });
  show(A);
  expect(page()).toHaveTextContent('a at 0');
});

it('keeps the open page, unless the space has changed', () => {
  const { show, page } = openWindow();
  const onCommitted = vi.fn();
  show(A, { onCommitted });
  const first = page();
  // A new page would now get a key ending in -17, unlike the first one's. So the element shows
  // whether the open page was kept, and React has to mount another once the space differs.
  setUnread(3, 20);

  show(A, { onCommitted });
  expect(page()).toBe(first);
  // The first commit comes from the ref on mounting, the second through updateWorkspaceEmbedding.
  expect([updateWorkspaceEmbedding.mock.calls.length, onCommitted.mock.calls.length]).toEqual([1, 2]);

  ZERuv.shared.currentSpaceId = 'other';
  show(A);
  expect(page()).not.toBe(first);
});

it('finds a message of the open conversation in place, where neither it nor the menu has to be left for it', () => {
  const { show, page } = openWindow();
  const [onCommitted, onShown] = [vi.fn(), vi.fn()];
  onTestFinished(subscribeBus('vz:conversation-shown', onShown));
  ZERuv.currentMenuId = 'appbot';
  ZERuv.switchToMenuById = () => {};
  show(A, { initLocateMessageSeq: 5, underCurrentMenu: true });
  const first = page();
  holdUnfinished();
  // The 5 is located again although the page opened there.
  for (const initLocateMessageSeq of [5, 9]) show(A, { initLocateMessageSeq, onCommitted });
  expect([page(), locateMessage.mock.calls, onCommitted.mock.calls.length]).toEqual([first, [[5], [9]], 2]);
  // Whatever lies over the conversation has to make way for each.
  expect(onShown).toHaveBeenCalledTimes(3);
});

it('asks nothing more about what a closed conversation takes with it', () => {
  const { show, page } = openWindow();
  ZERuv.currentMenuId = 'chat';
  show(A);
  holdUnfinished();
  // This ends what was held, so B opens without waiting.
  ZERuv.endpoints.closeConversation();
  show(B);
  expect(page()).toHaveTextContent('b at 0');
});

it('asks about what another menu has put into the place of the conversation, which then opens anew', async () => {
  const { show, page } = openWindow();
  show(A);
  // Unmounting the page clears its handle, so showing A again counts as leaving the pane.
  ZERuv.routeRight.replaceToRoot(<p>Contacts</p>);
  const waiting = holdUnfinished();
  show(A);
  await vi.waitFor(() => expect(waiting).toHaveLength(1));
  expect(page()).toHaveTextContent('Contacts');
  waiting[0]?.();
  expect(page()).toHaveTextContent('a at 0');
});

it('finds the unread messages anew once another menu has taken the pane', () => {
  const { show, page } = openWindow();
  setUnread(3, 20);
  show(A);
  ZERuv.routeRight.replaceToRoot(<p>Contacts</p>);
  // Counted anew this gives 40 - 2 = 38; the earlier page stood at 17.
  setUnread(2, 40);
  show(A);
  expect(page()).toHaveTextContent('a at 38');
});
