/*
 * Runs the notification center against a test bus that records the calls it gets and can send
 * signals. The first test follows one notification from its text to its events. The second begins
 * before the bus has started, and then uses the same center again once it runs.
 */
import { expect, test } from 'vitest';
import { NotificationCenter } from './NotificationCenter';
import { createBus } from './testBus';

/** It gives every notification the id 7. */
const createService = () => createBus(() => [{ signature: 'u', body: [7] }]);

const from = (member: string) => ({ interface: 'org.freedesktop.Notifications', member });

/**
 * The title holds a NUL character and the body holds markup, so that the first test can see what
 * becomes of both on the way to the bus. `heard` collects the events in the order they arrive.
 */
function create(center: NotificationCenter) {
  const notification = center.create({
    title: "it's\0",
    body: '<a>',
    silent: true,
    urgency: 'normal',
    timeoutType: 'default',
    actions: [{ text: 'Reply' }],
  });
  const heard: string[] = [];
  notification.on('click', () => heard.push('click'));
  notification.on('action', (index) => heard.push(`action ${index}`));
  notification.on('close', () => heard.push('close'));
  return { notification, heard };
}

test('a notification shows its text as text, and reports its own click, action and close', async () => {
  const bus = createService();
  await bus.start();
  const { notification, heard } = create(new NotificationCenter(() => 'Zuno', 'Open'));
  await notification.show();
  // Positions 3 to 5 of the call are title, body and actions. The actions are pairs of key and
  // label: the click comes first, then the reply button under its index 0.
  expect(bus.calls.at(-1)?.body.slice(3, 6)).toEqual(["it's", '&lt;a&gt;', ['default', 'Open', '0', 'Reply']]);

  // No notification with the id 8 was shown, so this click must not appear in `heard`.
  bus.signal(from('ActionInvoked'), 'us', 8, 'default');
  bus.signal(from('ActionInvoked'), 'us', 7, 'default');
  bus.signal(from('ActionInvoked'), 'us', 7, '0');
  bus.signal(from('NotificationClosed'), 'uu', 7, 2);
  // Signals travel over the connection and arrive later, hence the polling.
  await expect.poll(() => heard).toEqual(['click', 'action 0', 'close']);
});

test('without a bus nothing shows; once it is there, a notification shows and can be closed', async () => {
  const bus = createService();
  const center = new NotificationCenter(() => 'Zuno', 'Open');
  // The failed attempt must not stick: the same center has to connect anew below.
  await expect(create(center).notification.show()).rejects.toThrow();

  await bus.start();
  const { notification, heard } = create(center);
  await notification.show();
  notification.close();
  await expect.poll(() => bus.calls.at(-1)).toMatchObject({ member: 'CloseNotification', body: [7] });
  // The test sends no `NotificationClosed` here, so this `close` comes from the center itself.
  expect(heard).toEqual(['close']);
});
