import { getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { notificationUtil } from '@/framework/notification/notificationUtil';
import type { MessageAttentionSession } from '@/im/services/readAttention';
import { CHANNEL_TYPE_GROUP, CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import type { Message } from '@/imClient/records';
import { messageDigest } from '@/messages/digest/messageDigest';
import { inBackground } from '../listeners/backgroundWork';
import { isAttentionContextCurrent } from './attentionSession';
import { getBrowserSingleAlertCoordinator } from './claims/coordinator';
import { getNotifyDecision, isSilentMessage } from './decision';
import { FloodGate } from './floodGate';
import { isIncomingMessageVisible, subscribeMessageAttentionChanges, whenDrawn } from './inView';
import { tipsAudio } from './tone';

const ALERTS_AT_ONCE_IN_A_CHAT = 8;
const gate = new FloodGate(ALERTS_AT_ONCE_IN_A_CHAT);

/** Alerts the user to a message, unless they see it or don't want to know. `session` is the one that saw it arrive. */
export function scheduleMessageAttention(message: Message, session: MessageAttentionSession): void {
  if (isSilentMessage(message)) return;
  const attend = async () => {
    await whenDrawn(message);
    await processMessageAttention(message, session);
  };
  inBackground('message alert', gate.run(message.channel.getChannelKey(), attend));
}

export async function processMessageAttention(
  message: Message,
  session: MessageAttentionSession,
  coordinator = getBrowserSingleAlertCoordinator(),
): Promise<void> {
  // A sign-out or a switch of space can come during any wait, so each question is framed by the session's check.
  async function inSession<Answer>(ask: (message: Message) => Promise<Answer>): Promise<Answer | undefined> {
    if (!isAttentionContextCurrent(session)) return undefined;
    const answer = await ask(message);
    return isAttentionContextCurrent(session) ? answer : undefined;
  }
  const isSeen = async () => (await inSession(isIncomingMessageVisible)) === true;
  const isWanted = async () => Object.values((await inSession(getNotifyDecision)) ?? {}).some(Boolean);

  const claim = { accountId: session.accountId, messageId: message.messageID, clientMsgNo: message.clientMsgNo };
  if (await isSeen()) {
    await coordinator.claimOnly(claim);
  } else if (await isWanted()) {
    await coordinator.runOnce({
      ...claim,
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

function notificationBody(message: Message): string {
  const inGroup = message.channel.channelType === CHANNEL_TYPE_GROUP;
  const sender = getCurrentImChannelInfo({ channelID: message.fromUID, channelType: CHANNEL_TYPE_PERSON });
  const name = inGroup && sender?.orgData.displayName;
  return name ? `${name}: ${messageDigest(message)}` : messageDigest(message);
}
