import { notificationUtil } from '@/framework/notification/notificationUtil';
import { loadChannelInfo } from '@/im/channels/useChannelInfo';
import type { MessageAttentionSession } from '@/im/services/readAttention';
import { CHANNEL_TYPE_GROUP } from '@/imClient/channelIds';
import { Channel, type Message } from '@/imClient/records';
import { isSaidBySender, messageDigest, nameIn, personNamedIn } from '@/messages/digest/messageDigest';
import { inBackground } from '../listeners/backgroundWork';
import { loadOriginInfo } from '../listeners/originInfo';
import { isAttentionContextCurrent } from './attentionSession';
import { getBrowserSingleAlertCoordinator } from './claims/coordinator';
import { getNotifyDecision, isSilentMessage } from './decision';
import { FloodGate } from './floodGate';
import { isIncomingMessageVisible, subscribeMessageAttentionChanges, whenDrawn } from './inView';
import { isToneRefused, tipsAudio } from './tone';

const ALERTS_AT_ONCE_IN_A_CHAT = 8;
/** A hidden window needs three timers, and its browser runs them once a second. */
const HEAD_START_OF_SOUND_MS = 2500;
const gate = new FloodGate(ALERTS_AT_ONCE_IN_A_CHAT);

/** Alerts the user to a message, unless they see it or don't want to know. `session` is the one that saw it arrive. */
export function scheduleMessageAttention(
  message: Message,
  session: MessageAttentionSession,
  isInView = isIncomingMessageVisible,
): void {
  if (isSilentMessage(message)) return;
  const attend = async () => {
    // The first message of a chat may come before anybody knows its space, or that it is muted.
    await Promise.all([whenDrawn(message), loadOriginInfo(message.channel)]);
    await processMessageAttention(message, session, undefined, isInView);
  };
  inBackground('message alert', gate.run(message.channel.getChannelKey(), attend));
}

export async function processMessageAttention(
  message: Message,
  session: MessageAttentionSession,
  coordinator = getBrowserSingleAlertCoordinator(),
  isInView = isIncomingMessageVisible,
): Promise<void> {
  // A sign-out or a switch of space can come during any wait, so each question is framed by the session's check.
  async function inSession<Answer>(ask: (message: Message) => Promise<Answer>): Promise<Answer | undefined> {
    if (!isAttentionContextCurrent(session)) return undefined;
    const answer = await ask(message);
    return isAttentionContextCurrent(session) ? answer : undefined;
  }
  const isSeen = async () => (await inSession(isInView)) === true;
  const isWanted = async () => Object.values((await inSession(getNotifyDecision)) ?? {}).some(Boolean);

  const claim = { accountId: session.accountId, messageId: message.messageID, clientMsgNo: message.clientMsgNo };
  if (await isSeen()) {
    await coordinator.claimOnly(claim);
  } else if (await isWanted()) {
    // No list may have asked for the sender's name yet. It is here before the claim is settled.
    const sender = namesSender(message) && personNamedIn(message);
    if (sender) void loadChannelInfo(new Channel(sender.channelID, sender.channelType));
    await coordinator.runOnce({
      ...claim,
      headStartMs: isToneRefused() ? HEAD_START_OF_SOUND_MS : 0,
      shouldSuppress: isSeen,
      subscribeSuppressionChanges: subscribeMessageAttentionChanges,
      isStillEligible: isWanted,
      async alert() {
        const decision = await inSession(getNotifyDecision);
        if (decision?.showPopup) await notificationUtil.sendMessageNotification(message, notificationBody(message));
        if (decision?.playSound) tipsAudio();
      },
    });
  }
}

function namesSender(message: Message): boolean {
  return message.channel.channelType === CHANNEL_TYPE_GROUP && isSaidBySender(message);
}

function notificationBody(message: Message): string {
  const name = namesSender(message) && nameIn(message);
  return name ? `${name}: ${messageDigest(message)}` : messageDigest(message);
}
