// @vitest-environment node
import { expect, it } from 'vitest';
import { applyUnreadClear } from '../../services/unreadClear';
import { createFakeWindow, settle } from '../testing/fakeWindow';

const STEPS = ['arrives', 'seen', 'told otherwise', 'synced', 'handled', 'left'] as const;
type Step = (typeof STEPS)[number];

/** A message is seen after its arrival, and before the user leaves. So are the words of a window that hasn't seen it. */
const AFTER: Partial<Record<Step, Step[]>> = {
  seen: ['arrives'],
  'told otherwise': ['arrives'],
  left: ['seen', 'told otherwise'],
};

function ordersOf(steps: readonly Step[]): Step[][] {
  if (steps.length === 0) return [[]];
  const first = steps.filter((step) => !AFTER[step]?.some((earlier) => steps.includes(earlier)));
  return first.flatMap((step) => ordersOf(steps.filter((other) => other !== step)).map((rest) => [step, ...rest]));
}

async function unreadAfter(order: Step[], isBack: boolean): Promise<[here: number, onService: number]> {
  const window = createFakeWindow({ stored: 10 });
  const { history, provider, im } = window;
  im.chatManager.addCommandListener((command) => applyUnreadClear(command, window.env));
  let unread = 0;
  const requests: (() => void)[] = [];
  const store = (count: number) => {
    unread = count;
    window.command('unreadClear', { channel_id: 'g1', channel_type: 2, unread, message_seq: history.length });
  };
  provider.markConversationUnread.mockImplementation(
    (_, count) => new Promise((resolve) => requests.push(() => resolve(store(count)))),
  );
  const handle = async () => {
    for (const request of requests.splice(0)) request();
    await settle();
  };

  if (isBack) (await window.open()).close();
  window.holdsPages = isBack;
  const { vm, close } = await window.open();
  const steps: Record<Step, () => unknown> = {
    arrives() {
      unread++;
      window.receive();
    },
    seen: () => vm.markVisibleAsRead(),
    'told otherwise': () => store(1),
    synced: () => window.syncConversation(unread),
    handled: handle,
    left() {
      vm.markUnread();
      close();
    },
  };
  for (const step of order) {
    void steps[step]();
    await settle();
  }
  window.holdsPages = false;
  for (let second = 0; second < 3; second++) {
    await handle();
    window.clock.advance(1000);
    await settle();
  }
  return [im.conversationManager.findConversation(window.channel)?.unread ?? 0, unread];
}

it.each([false, true])(
  'has read what was seen, whatever else happens in between (while a page is on its way: %s)',
  async (isBack) => {
    const outcomes = ordersOf(STEPS).map(async (order) => [order.join(', '), await unreadAfter(order, isBack)]);
    expect((await Promise.all(outcomes)).filter(([, counts]) => String(counts) !== '0,0')).toEqual([]);
  },
);
