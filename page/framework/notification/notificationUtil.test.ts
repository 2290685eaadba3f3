/*
 * Follows notifications from the request to the click, the timeout or the closing, mostly through
 * a fake shell bridge and at the end through the page's own Notification class. inShell builds a
 * fresh NotificationUtil for a test and hands out its fakes, so that a test can click by tag and
 * count the listeners left over. Time is faked throughout, and pending timers are counted to show
 * that nothing lingers. The last cases use the shared notificationUtil instead.
 */
import type { NotificationClickedEvent } from '@shared/desktopRecords';
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { Channel, type ChannelInfo, Message } from '@/imClient/records';
import { ZERuv } from '../app/ZERuv';
import { resetApp } from '../testing/testApp';
import { getMessageTag } from './messageTag';
import { NotificationUtil, notificationUtil } from './notificationUtil';

const group = new Channel('g1', 2);
const thread = new Channel('g1____t1', 5);

/**
 * The defaults describe a message that does alert, so a silent case has to change just one thing.
 * A given header replaces the whole default header, which is why the rows below state both of its
 * flags.
 */
function message(fields: Partial<Message> = {}): Message {
  return Object.assign(
    new Message(group),
    { messageID: '7', fromUID: 'ada', header: { reddot: true, noPersist: false } },
    fields,
  );
}

/**
 * `infos` is keyed by channel id and laid over an empty title and empty orgData. The listener set
 * is handed out because its size shows whether a notification has unsubscribed.
 */
function inShell(infos: Record<string, Partial<ChannelInfo>> = {}) {
  const listeners = new Set<(click: NotificationClickedEvent) => void>();
  const bridge = {
    show: vi.fn(async () => true),
    close: vi.fn(async (_tag: string) => {}),
    onClicked(listener: (click: NotificationClickedEvent) => void) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
  const [showConversation, isFocused] = [vi.fn(), vi.fn(async () => true)];
  const util = new NotificationUtil({
    bridge: () => bridge,
    windowBridge: () => ({ isFocused }),
    channelInfo: (channel) => ({ channel, title: '', orgData: {}, ...infos[channel.channelID] }),
    avatarChannel: (channel) => `avatar/${channel.channelID}`,
    showConversation,
  });
  const click = (tag: string) => {
    // Looping over a copy reaches each listener present at the click, even when one unsubscribes
    // during it. They all hear each tag, so picking out the right notification is left to the
    // util.
    for (const listener of [...listeners]) listener({ tag, title: '', body: '' });
  };
  return { util, bridge, listeners, click, showConversation, isFocused };
}

/**
 * The set answered holds the page notifications that were made and not yet closed.
 */
function stubPageNotifications(permission: NotificationPermission) {
  const open = new Set<object>();
  vi.stubGlobal(
    'Notification',
    class {
      static permission = permission;
      constructor() {
        open.add(this);
      }
      close() {
        open.delete(this);
      }
    },
  );
  return open;
}

// Only the clock is held: promises still settle, so the tests can await a send and then advance
// the five seconds by hand.
beforeEach(() => void vi.useFakeTimers());

it('tags a message by the best identity it has', () => {
  const tagOf = (fields: Partial<Message>) => getMessageTag(message({ messageID: '', ...fields }));
  expect(tagOf({ clientMsgNo: 'c', messageSeq: 57 })).toBe('message-c');
  expect(tagOf({ messageSeq: 57 })).toBe('message-2-g1-57');
  // The fake clock stands still, so Date.now() is the same for both and the counter alone tells
  // the tags apart.
  expect(tagOf({})).not.toBe(tagOf({}));
});

describe('in the shell', () => {
  it('opens the conversation on a click, and closes an unclicked notification after five seconds', async () => {
    const { util, bridge, listeners, click, showConversation } = inShell({ g1: { orgData: { displayName: 'Print' } } });
    await util.sendMessageNotification(message(), 'Hello');
    await util.sendMessageNotification(message({ messageID: '8' }), 'Again');
    expect(bridge.show).toHaveBeenCalledWith(
      expect.objectContaining({ title: 'Print', body: 'Hello', icon: 'avatar/g1', tag: 'message-7' }),
    );

    click('message-7');
    expect(showConversation).toHaveBeenCalledExactlyOnceWith(group);
    expect(bridge.close.mock.calls).toEqual([['message-7']]);
    vi.advanceTimersByTime(5000);
    // The clicked notification's timeout must be gone by now, or `message-7` would be closed a
    // second time here.
    expect(bridge.close.mock.calls).toEqual([['message-7'], ['message-8']]);
    expect(listeners.size).toBe(0);
  });

  it('finds the message in place where its conversation is open', async () => {
    onTestFinished(() => resetApp());
    const { util, click, showConversation } = inShell();
    // Equal to the message's channel but another object. The toBe below proves that the open
    // channel itself is passed on, which the comparison by content could not show.
    const open = new Channel(group.channelID, group.channelType);
    ZERuv.shared.openChannel = open;
    await util.sendMessageNotification(message({ messageSeq: 57 }), 'Hello');
    click('message-7');
    expect(showConversation).toHaveBeenCalledExactlyOnceWith(open, { initLocateMessageSeq: 57 });
    expect(showConversation.mock.lastCall?.[0]).toBe(open);
  });

  it('leads back to the space in which the message came', async () => {
    onTestFinished(() => resetApp());
    const { util, click, showConversation } = inShell();
    // The stub runs its action at once, so the conversation shows within the click.
    ZERuv.enterSpace = vi.fn((_spaceId: string | undefined, action: () => void) => action());
    ZERuv.shared.currentSpaceId = 'acme';
    await util.sendMessageNotification(message(), 'Hello');
    // The space changes between arrival and click. Expecting `acme` proves that it was remembered
    // when the message came, not read at the click.
    ZERuv.shared.currentSpaceId = 'home';
    click('message-7');
    expect(ZERuv.enterSpace).toHaveBeenCalledWith('acme', expect.any(Function));
    expect(showConversation).toHaveBeenCalledExactlyOnceWith(group);
  });

  // Each row departs from the alerting default in one respect. In the thread row only the group
  // `g1` is muted, so the mute has to be found through the thread's group.
  it.each<[string, Partial<Message>, string, Record<string, Partial<ChannelInfo>>]>([
    ['an empty body', {}, '', {}],
    ['no red dot', { header: { reddot: false, noPersist: false } }, 'Hi', {}],
    ['a passing message', { header: { reddot: true, noPersist: true } }, 'Hi', {}],
    ['a muted group', {}, 'Hi', { g1: { mute: true } }],
    ['a thread of a muted group', { channel: thread }, 'Hi', { g1: { mute: true } }],
    ['a muted thread', { channel: thread }, 'Hi', { [thread.channelID]: { orgData: { thread: { mute: 1 } } } }],
  ])('stays silent for %s', async (_name, fields, body, infos) => {
    const { util, bridge } = inShell(infos);
    await util.sendMessageNotification(message(fields), body);
    expect(bridge.show).not.toHaveBeenCalled();
  });

  it('drops a late answer without closing its successor, also across a close of everything', async () => {
    const { util, bridge, listeners } = inShell();
    let answer = (_shown: boolean) => {};
    // Holds back the first answer only; the second send gets the usual immediate true.
    bridge.show.mockReturnValueOnce(
      new Promise((resolve) => {
        answer = resolve;
      }),
    );
    const late = util.sendMessageNotification(message(), 'First');
    util.closeAllNotifications();
    await util.sendMessageNotification(message(), 'Second');
    // Both sends carry the tag `message-7`, so a close on behalf of the first would take the
    // second off the screen. The one listener and one timer left belong to the second.
    answer(true);
    await late;
    expect(bridge.close).not.toHaveBeenCalled();
    expect([listeners.size, vi.getTimerCount()]).toEqual([1, 1]);
  });

  it('takes a notification off the screen that arrives after everything was closed', async () => {
    const { util, bridge, listeners } = inShell();
    const late = util.sendMessageNotification(message(), 'Hello');
    util.closeAllNotifications();
    await late;
    // Here no successor uses the tag, so the late notification has to be closed once the shell
    // reports it shown.
    expect(bridge.close).toHaveBeenCalledExactlyOnceWith('message-7');
    expect([listeners.size, vi.getTimerCount()]).toEqual([0, 0]);
  });

  it('keeps the newest call on the screen until it is clicked', async () => {
    const { util, bridge, click, showConversation } = inShell();
    await util.sendCallNotification('ada', undefined);
    await util.sendCallNotification('bob', undefined);
    vi.advanceTimersByTime(60_000);
    // The one close is that of the call from `ada`, displaced by the next. A full minute adds
    // none, unlike the five seconds of a message.
    expect(bridge.close).toHaveBeenCalledOnce();
    click('call');
    expect(showConversation).toHaveBeenCalledExactlyOnceWith(new Channel('bob', 1));
  });

  it('listens to at most 50 generic notifications, for five seconds, and leaves them on the screen', async () => {
    const { util, bridge, listeners } = inShell();
    // One more than the limit, so that the size of 50 shows the cap at work.
    for (let n = 0; n < 51; n++) await util.sendGenericNotification({ title: '', body: '', tag: `${n}`, onClick() {} });
    expect(listeners.size).toBe(50);
    vi.advanceTimersByTime(5000);
    expect(listeners.size).toBe(0);
    expect(bridge.close).not.toHaveBeenCalled();
  });

  it('shares one question about the focus, and asks the page when the shell fails', async () => {
    const { util, isFocused } = inShell();
    // The page and the shell are made to disagree, so each answer tells which of them was asked:
    // true comes from the shell, false from the page.
    vi.spyOn(document, 'hasFocus').mockReturnValue(false);
    expect(await Promise.all([util.isWindowFocused(), util.isWindowFocused()])).toEqual([true, true]);
    expect(isFocused).toHaveBeenCalledOnce();
    isFocused.mockRejectedValue(new Error('gone'));
    expect(await util.isWindowFocused()).toBe(false);
  });

  it('uses the page when the shell refuses, with one notification for each message', async () => {
    const open = stubPageNotifications('granted');
    const { util, bridge } = inShell();
    // Both sends fall back to the page while overlapping, and as they concern the same message
    // only one notification may remain.
    bridge.show.mockResolvedValue(false);
    await Promise.all([
      util.sendMessageNotification(message(), 'First'),
      util.sendMessageNotification(message(), 'Second'),
    ]);
    expect(open.size).toBe(1);
    vi.advanceTimersByTime(5000);
    expect(open.size).toBe(0);
  });
});

it.each([
  ['has refused', 'denied', false],
  ['was not asked yet', 'default', true],
] as const)('makes no notification in a browser whose user %s', async (_, permission, isSupported) => {
  const open = stubPageNotifications(permission);
  // A user not asked yet still counts as supported, but without a granted permission nothing is
  // made and no timer starts.
  expect(notificationUtil.isNotificationSupported()).toBe(isSupported);
  await notificationUtil.sendMessageNotification(message(), 'Hello');
  expect([open.size, vi.getTimerCount()]).toEqual([0, 0]);
});
