// Whether the user sees a message arrive in this window.
import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { notificationUtil } from '@/framework/notification/notificationUtil';
import { isConversationMenu, shouldSuppressImmediateAlert } from '@/im/services/readAttention';
import { isConversationChannelVisible, isMessageElementVisible } from '@/im/services/visibility';
import type { Unsubscribe } from '@/imClient/listeners';
import type { Message } from '@/imClient/records';

const VIEW_CHANGES = ['vz:app-foreground', 'vz:active-menu-changed', 'vz:message-attention-state-changed'] as const;

/** The window may be hidden before its frames come. */
const LONGEST_DRAW_MS = 250;

const scopeOf = ({ channel }: Message) => ({ channelId: channel.channelID, channelType: channel.channelType });

/** By then the page has drawn what has just changed. A hidden page draws no frames, and never gets there. */
function afterTwoFrames(run: () => void): void {
  requestAnimationFrame(() => requestAnimationFrame(run));
}

function factsOfConversation(message: Message) {
  return {
    chatModuleActive: isConversationMenu(ZERuv.currentMenuId),
    documentVisible: document.visibilityState === 'visible',
    currentConversation: isConversationChannelVisible(scopeOf(message)),
  };
}

/** Gives an open conversation the time to draw the message before anybody looks for its row. */
export function whenDrawn(message: Message): Promise<void> {
  const isWatched = document.hasFocus() && Object.values(factsOfConversation(message)).every(Boolean);
  return new Promise((resolve) => {
    if (isWatched) afterTwoFrames(resolve);
    setTimeout(resolve, isWatched ? LONGEST_DRAW_MS : 0);
  });
}

export async function isIncomingMessageVisible(message: Message): Promise<boolean> {
  const windowFocused = await notificationUtil.isWindowFocused();
  const { messageSeq } = message;
  const facts = factsOfConversation(message);
  const newMessageVisible =
    facts.currentConversation && messageSeq > 0 && isMessageElementVisible(messageSeq, document, scopeOf(message));
  return shouldSuppressImmediateAlert({ ...facts, windowFocused, newMessageVisible });
}

/** Whether the user looks at the chat, which may still have to load the message. */
export async function isChatWatched(message: Message): Promise<boolean> {
  const windowFocused = await notificationUtil.isWindowFocused();
  return windowFocused && Object.values(factsOfConversation(message)).every(Boolean);
}

export function subscribeMessageAttentionChanges(onChange: () => void): Unsubscribe {
  let subscribed = true;
  const stops = VIEW_CHANGES.map((name) =>
    subscribeBus(name, () => {
      onChange();
      afterTwoFrames(() => subscribed && onChange());
    }),
  );
  return () => {
    subscribed = false;
    for (const stop of stops) stop();
  };
}
