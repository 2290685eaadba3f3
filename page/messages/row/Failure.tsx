/*
 * Shows the line under a message that failed to go out, with the reason if its code is a known one
 * and a general text otherwise. The reason depends on the conversation as well as on the code. For
 * a body that has its own way to try again, the line appears only with a known reason and without
 * the button.
 */
import { CircleAlert } from 'lucide-react';
import { isBot } from '@/framework/controls/isBot';
import { VZButton } from '@/framework/controls/VZButton';
import { vzConfirm } from '@/framework/controls/vzConfirm';
import { useI18n } from '@/framework/text/I18nProvider';
import type { TextKey } from '@/framework/text/i18n';
import { CHANNEL_TYPE_PERSON, CHANNEL_TYPE_THREAD, type ChannelRef } from '@/imClient/channelIds';
import { MessageReasonCode } from '@/imClient/frames';
import type { CellProps } from '../contracts';

/** Says that a message didn't go out and why, and offers to send it again. */
export function Failure({ message, context, reasonOnly = false }: CellProps & { reasonOnly?: boolean }) {
  const { t } = useI18n();
  const reason = getMessageErrorReason(message.reasonCode, context.channel());
  // Comes after the hook, which has to run on every render. Without a known reason the general
  // text would add nothing to what the body shows.
  if (reasonOnly && !reason) return null;

  function askToResend() {
    // Nothing is sent until the user confirms. The dialog gets no promise back, so it can't wait
    // for the sending or learn how it ended.
    vzConfirm({
      title: t('base.messageBase.resendConfirm.title'),
      okText: t('base.messageBase.resendConfirm.ok'),
      cancelText: t('base.messageBase.resendConfirm.cancel'),
      // The conversation reports a failure itself.
      onOk: () => void context.resendMessage(message.message).catch(() => undefined),
    });
  }

  return (
    <p className="vz-msg-failure">
      <CircleAlert size={16} aria-hidden />
      <span role="alert">{t(reason ?? 'base.message.notSent')}</span>
      {message.send && !reasonOnly && (
        <VZButton size="sm" onClick={askToResend}>
          {t('base.message.sendAgain')}
        </VZButton>
      )}
    </p>
  );
}

/**
 * Undefined means that there is no particular text for the code; the caller then chooses between
 * the general text and no line.
 */
function getMessageErrorReason(reasonCode: number, channel: ChannelRef): TextKey | undefined {
  switch (reasonCode) {
    case MessageReasonCode.reasonSubscriberNotExist:
      return 'base.messageBase.error.removedFromGroup';
    case MessageReasonCode.reasonNotAllowSend:
    case MessageReasonCode.reasonNotInWhitelist:
    case MessageReasonCode.reasonInBlacklist:
      // The same three codes read differently by conversation: in a direct chat with a bot the
      // user is told to add it first, while in a group, or with a person, the text is the one for
      // being muted.
      return channel.channelType === CHANNEL_TYPE_PERSON && isBot(channel.channelID)
        ? 'base.messageBase.error.addBotFriendFirst'
        : 'base.messageBase.error.muted';
    case MessageReasonCode.reasonChannelNotExist:
      // Only a thread has a text of its own for this; elsewhere the code is treated like an
      // unknown one.
      return channel.channelType === CHANNEL_TYPE_THREAD ? 'base.threadCreated.deletedOrMissing' : undefined;
    case MessageReasonCode.reasonSystemError:
      return 'base.messageBase.error.system';
    default:
      return undefined;
  }
}
