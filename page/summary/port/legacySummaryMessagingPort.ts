/*
 * Connects the summary feature to the chat of this window, for reading people, opening chats,
 * sending notices and forwarding texts. Work that may outlast the current view gets a check from
 * whileInSpace, which notes the space at the start and is asked again later. A forward runs from
 * the chat picker through splitSummaryText to ForwardService, and ends in an outcome or an error.
 * A notice goes through sendGroupSummaryCompletionTips, which decides on the groups, to
 * sendNotice.
 */
import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { isBot } from '@/framework/controls/isBot';
import {
  fetchCurrentImChannelInfo,
  getCurrentImChannelInfo,
  getCurrentImChannelSubscribers,
  syncCurrentImChannelSubscribers,
} from '@/framework/im/currentImChannels';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { subscriberDisplayName } from '@/framework/people/displayName';
import { getImChannelDisplayName } from '@/im/channels/channelName';
import { deletionsIn } from '@/im/conversation/deletions';
import { sendQueueOf } from '@/im/conversation/sending/sendQueue';
import { MessageWrap } from '@/im/message/messageWrap';
import { type ForwardOutcome, interpretForwardResult } from '@/im/services/forwardReport';
import { ForwardService } from '@/im/services/forwardService';
import { isConversationDisbanded } from '@/imClient/cache/groupDisband';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { PlainTextContent } from '@/imClient/contents';
import { MessageReasonCode } from '@/imClient/frames';
import { Channel, type Subscriber } from '@/imClient/records';
import { SummaryTipContent } from '@/messages/summary/summaryTipContent';
import type { SummaryConversationMember } from '../service/members';
import type { SummaryMessagingPort } from '../service/messaging';
import { sendGroupSummaryCompletionTips } from './completionTips';
import { splitSummaryText } from './splitSummaryText';

const INTER_MESSAGE_DELAY_MS = 200;

/** The page or the space has changed since the user asked for the forward. */
export class SummaryForwardContextExpiredError extends Error {
  override readonly name = 'SummaryForwardContextExpiredError';

  constructor() {
    super('Summary forwarding context expired');
  }
}

/** The chat of this window. */
export const legacySummaryMessagingPort: SummaryMessagingPort = {
  getCurrentUser,

  async loadConversationMembers(channelId, channelType) {
    const channel = new Channel(channelId, channelType);
    if (channelType === CHANNEL_TYPE_PERSON) return [await loadPerson(channel)];
    // The list is read without waiting, so the sync has to end first, or the members would be
    // those known before it.
    await syncCurrentImChannelSubscribers(channel);
    return getCurrentImChannelSubscribers(channel).map(toSummaryConversationMember);
  },

  openConversation(channelId, channelType, messageSeq, openChannelSearch) {
    ZERuv.endpoints.showConversation(new Channel(channelId, channelType), {
      initLocateMessageSeq: messageSeq,
      openChannelSearch,
    });
  },

  async notifySummaryCompleted(previousStatus, detail, { isActive } = {}) {
    const { uid, displayName } = getCurrentUser();
    // The check is made before the first group is handled, so that a change of space between two
    // groups stops the rest.
    await sendGroupSummaryCompletionTips(previousStatus, detail, uid, {
      isActive: whileInSpace(isActive),
      isDisbanded: (group) => isConversationDisbanded(currentImRuntime(), group),
      send: (group) => sendNotice(new SummaryTipContent().setSender(uid, displayName), group),
    });
  },

  requestForward({ content, title, onComplete, onError, onCancel, isActive }) {
    // Made when the picker is asked for, not when the chats are chosen. If the space goes from
    // "acme" to "lab" while it is open, the forward is rejected.
    const isCurrent = whileInSpace(isActive);
    // content is called only after the choice, so the text is the one of that moment. Both
    // callbacks go into a single then, so an error thrown by onComplete isn't reported to onError.
    ZERuv.shared.baseContext?.showConversationSelect(
      (targets) => void forward(content(), targets, isCurrent).then(onComplete, onError),
      title,
      undefined,
      onCancel,
    );
  },

  subscribeInvalidation(listener) {
    const stops = [
      subscribeBus('summary-list-refresh-requested', listener),
      subscribeBus('summary-space-changed', listener),
    ];
    // One function ends both subscriptions, so the caller has a single thing to keep.
    return () => {
      for (const stop of stops) stop();
    };
  },
};

function getCurrentUser() {
  const { loginInfo } = ZERuv;
  return { uid: loginInfo.uid, displayName: loginInfo.selfDisplayName() || loginInfo.uid };
}

/** Nobody has written it, so nobody would delete it or send it again: one that the group refuses is taken back. */
async function sendNotice(notice: SummaryTipContent, group: Channel): Promise<void> {
  const im = currentImRuntime();
  const message = await im.chatManager.send(notice, group);
  // The notice waits in the send queue like other messages, which is why a refusal has to remove
  // it there too.
  sendQueueOf(im).add(new MessageWrap(message));
  // The listener hears of other messages as well and passes over them. It ends itself at the first
  // status of its own message, whether that is a success or a refusal.
  const stop = im.chatManager.addMessageStatusListener(({ clientMsgNo, reasonCode }) => {
    if (clientMsgNo !== message.clientMsgNo) return;
    stop();
    if (reasonCode === MessageReasonCode.reasonSuccess) return;
    // By now several places know the notice, and each has to be told: the chat manager, the queue,
    // and those who listen for deletions. One that was left out could go on showing it or send it
    // again.
    im.chatManager.discard(message);
    sendQueueOf(im).remove(clientMsgNo);
    deletionsIn(im).emit([message], notice);
    ZERuv.shared.notifyMessageDeleteListener(message);
  });
}

/** Holds until the window shows another space, or the caller something else. */
function whileInSpace(isActive = () => true): () => boolean {
  // The id is copied here, while the returned function reads the shared one afresh at each call.
  // Without a condition from the caller the space alone decides.
  const spaceId = ZERuv.shared.currentSpaceId;
  return () => spaceId === ZERuv.shared.currentSpaceId && isActive();
}

async function forward(summary: string, targets: Channel[], isActive: () => boolean): Promise<ForwardOutcome> {
  try {
    // Serial in both modes, so that the parts of a long summary go out in their order, with a
    // pause between messages. Each call of the function makes new contents.
    const report = await ForwardService.send(
      targets,
      () => splitSummaryText(summary).map((text) => new PlainTextContent(text)),
      {
        isActive,
        channelMode: 'serial',
        messageMode: 'serial',
        interMessageDelayMs: INTER_MESSAGE_DELAY_MS,
        spaceId: ZERuv.shared.currentSpaceId,
      },
    );
    // After a change of context neither a report nor an error gets through: both fall to the throw
    // at the end, so the caller sees one kind of error for it.
    if (isActive()) return interpretForwardResult(report);
  } catch (error) {
    if (isActive()) throw error;
  }
  throw new SummaryForwardContextExpiredError();
}

function toSummaryConversationMember(subscriber: Subscriber): SummaryConversationMember {
  const { uid, role, status, avatar, isDeleted, orgData = {} } = subscriber;
  // Either of two fields in orgData marks a bot, and a subscriber without orgData isn't one.
  // Boolean turns a missing value or a number such as 1 into a plain false or true.
  return {
    uid,
    name: subscriberDisplayName(subscriber) || uid,
    role,
    status,
    avatar,
    isBot: Boolean(orgData.robot || orgData.is_bot),
    isDeleted: Boolean(isDeleted),
  };
}

/** The other side of a direct chat, which has no list of members. */
async function loadPerson(person: Channel): Promise<SummaryConversationMember> {
  // A request is made only when the info isn't known yet. The channel's id is the person's uid
  // here, and it also stands in for a missing name.
  const info = getCurrentImChannelInfo(person) ?? (await fetchCurrentImChannelInfo(person));
  const uid = person.channelID;
  return { uid, name: getImChannelDisplayName(info) || uid, isBot: isBot(uid), isDeleted: false };
}
