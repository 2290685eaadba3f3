/*
 * Forwards messages to conversations that the user picks. A caller describes its case in a Forward
 * object, and forwardByPicker opens the picker, then filters, builds and sends once targets are
 * confirmed. Errors thrown on the way and failures in the send report both reach the user through
 * the same complain function. Tracking follows unless everything failed, and onDone comes last.
 */
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed, type Complain } from '@/framework/controls/deed';
import { type TextKey, t } from '@/framework/text/i18n';
import type { ConversationVM } from '@/im/conversation/ConversationVM';
import { InteractiveCardForwardBlockedError } from '@/im/conversation/sending/mergeforward';
import { interpretForwardResult } from '@/im/services/forwardReport';
import { ForwardService } from '@/im/services/forwardService';
import { isMessageAuthorAi } from '@/im/services/messageClasses';
import { CHANNEL_TYPE_PERSON, stripSpacePrefix } from '@/imClient/channelIds';
import type { MessageContent } from '@/imClient/contents';
import type { Channel, Message } from '@/imClient/records';
import { getEffectiveContent, SummaryCardForwardBlockedError } from '@/messages/cards/forwarding';
import { latestRecordOf } from '../sending/sendTarget';

interface Forward<Item> {
  /**
   * Used for tracking alone; the targets come from the picker.
   */
  from: Channel;
  /** Asked once the user has confirmed: choosing takes time, and only a loaded record hears of a revoke or an edit. */
  messages(): Item[];
  /** A list goes out message by message, and its failures are counted so. May throw. */
  contentOf(messages: Item[]): MessageContent | MessageContent[];
  track(sent: Item[], targets: object): void;
  /** The user has confirmed, whatever came of it. */
  onDone?(): void;
}

export function forwardMessage(vm: ConversationVM, message: Message): void {
  const { messageID, fromUID } = message;
  // A function, not a value, so that the record is looked up after the picker closes and not when
  // it opens.
  const latest = () => latestRecordOf(vm, message);
  forwardByPicker({
    from: vm.channel,
    messages: () => [latest()],
    contentOf: () => getEffectiveContent(latest()),
    track: (_, targets) =>
      Zoz.shared.track('message_forwarded', {
        object_id: messageID,
        message_id: messageID,
        is_ai_msg: isMessageAuthorAi(fromUID),
        ...targets,
      }),
  });
}

export function forwardByPicker<Item extends Pick<Message, 'remoteExtra'>>(forward: Forward<Item>): void {
  ZERuv.shared.baseContext?.showConversationSelect(async (targets) => {
    // Without a baseContext the optional call does nothing: no picker opens and onDone never runs.
    const complain = beginDeed('base.conversation.forward.allFailed');
    try {
      await send(forward, targets, complain);
    } catch (error) {
      console.error('[forward] build content failed', error);
      complain(t(forwardBlockedMessageKey(error) ?? 'base.conversation.forward.allFailed'));
    }
    // Outside the try block, so it also runs after a caught error, and not before sending has
    // finished.
    forward.onDone?.();
  });
}

async function send<Item extends Pick<Message, 'remoteExtra'>>(
  forward: Forward<Item>,
  targets: Channel[],
  complain: Complain,
) {
  // Messages revoked while the user was choosing are left out. If none remain, the error thrown
  // next ends in the general failure text, since it has no message key of its own.
  const messages = forward.messages().filter(({ remoteExtra }) => !remoteExtra.revoke);
  if (messages.length === 0) throw new Error('all messages were revoked');
  // Built once before sending, so a blocked card throws before anything has gone out, and each
  // target is given the same contents.
  const contents = forward.contentOf(messages);
  const options = { spaceId: ZERuv.shared.currentSpaceId, messageMode: 'parallel' } as const;
  const report = await ForwardService.send(targets, () => contents, options);

  const { kind, failed, total } = interpretForwardResult(report, Array.isArray(contents) ? 'messages' : 'targets');
  // Returns before tracking. A partial failure goes on, and is tracked with all unrevoked messages
  // and the full number of targets.
  if (kind === 'all-failed') return complain();
  if (kind === 'partial') complain(t('base.conversation.forward.partialFailed', { values: { failed, total } }));
  forward.track(messages, {
    channel_id: stripSpacePrefix(forward.from.channelID),
    target_count: targets.length,
    target_type: forwardTargetType(targets),
  });
}

function forwardBlockedMessageKey(error: unknown): TextKey | undefined {
  if (error instanceof InteractiveCardForwardBlockedError) return 'base.conversation.forward.interactiveCardBlocked';
  return error instanceof SummaryCardForwardBlockedError ? 'base.conversation.forward.cardBlocked' : undefined;
}

function forwardTargetType(targets: readonly Channel[]): 'person' | 'group' | 'mixed' | undefined {
  // Must come before the comparison below, where 0 persons of 0 targets would count as "person".
  // Of two targets, two persons give "person", none gives "group" and one gives "mixed".
  if (targets.length === 0) return undefined;
  const persons = targets.filter(({ channelType }) => channelType === CHANNEL_TYPE_PERSON).length;
  if (persons === targets.length) return 'person';
  return persons === 0 ? 'group' : 'mixed';
}
