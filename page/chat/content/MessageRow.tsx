/*
 * Draws one entry of a chat's message list: a date line, the mark where new messages begin, a
 * typing notice, a spoken message or a one-line notice. The kinds are tried in turn, and the last
 * two are components of their own, which look up the names they need. Both put data attributes on
 * their element, by which a message can be found again in the page. A message that failed to send
 * also tells the reason and offers to send it again through the caller.
 */
import { CircleAlert } from 'lucide-react';
import { memo } from 'react';
import { AiBadge } from '@/framework/controls/AiBadge';
import { classNames } from '@/framework/controls/classNames';
import { isBot } from '@/framework/controls/isBot';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { VZButton } from '@/framework/controls/VZButton';
import { dateFormat, formatCalendarDate, formatWeekday } from '@/framework/format/time';
import { useI18n } from '@/framework/text/I18nProvider';
import type { TextKey } from '@/framework/text/i18n';
import { channelNameText } from '@/im/channels/channelName';
import { useChannelInfo } from '@/im/channels/useChannelInfo';
import { isHistorySplit, isTimeMarker } from '@/im/conversation/list/displayRules';
import type { MessageWrap } from '@/im/message/messageWrap';
import { TypingContent } from '@/im/services/typingManager';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { MessageReasonCode } from '@/imClient/frames';
import { type Message, MessageStatus } from '@/imClient/records';
import { isSaidBySender, messageDigest, personNamedIn } from '@/messages/digest/messageDigest';
import { MessageText } from './MessageText';

interface Props {
  message: MessageWrap;
  /** Only there to be compared: a message changes in place. */
  revision: number;
  /** It follows a message of the same sender, and goes without picture and name. */
  continues: boolean;
  /**
   * Gets the inner record, not the wrap that the row is drawn from.
   */
  onResend(failed: Message): void;
}

/**
 * The props are compared one by one, so `onResend` must keep its identity between renders, or
 * every row is drawn again with the list.
 */
export const MessageRow = memo(function MessageRow(props: Props) {
  const { t } = useI18n();
  const { message } = props;
  if (isTimeMarker(message)) {
    // The timestamp counts seconds, while Date takes milliseconds.
    const day = new Date(message.timestamp * 1000);
    return <p className="vz-separator">{`${formatWeekday(day)} ${formatCalendarDate(day)}`}</p>;
  }
  if (isHistorySplit(message)) return <p className="vz-separator vz-separator--new">{t('base.message.newMarker')}</p>;
  if (message.content instanceof TypingContent) {
    const values = { name: message.content.fromName };
    return <p className="vz-message-notice">{t('base.chatPage.typing', { values })}</p>;
  }
  // The hooks for a sender's name sit in these two components. Called here, below the early
  // returns, they would break React's rule that hooks run in the same order on every render.
  return isSaidBySender(message.message) ? <SpokenRow {...props} /> : <NoticeRow message={message} />;
});

/** By these the list's geometry finds the row. */
function marksOf({ fromUID, clientMsgNo, messageSeq }: MessageWrap) {
  // A sequence number of 0 becomes undefined, and React then leaves the attribute out.
  // ScrollerGeometry skips rows without it when it collects the visible messages.
  return { 'data-from': fromUID, 'data-client-msg-no': clientMsgNo, 'data-message-seq': messageSeq || undefined };
}

function NoticeRow({ message }: { message: MessageWrap }) {
  // A hook can't be called on a condition, so the condition goes into its argument.
  useChannelInfo(message.revoke ? personNamedIn(message.message) : undefined);
  return (
    <p className="vz-message-notice" {...marksOf(message)}>
      {messageDigest(message.message)}
    </p>
  );
}

function SpokenRow({ message, continues, onResend }: Props) {
  const { t } = useI18n();
  const sender = personNamedIn(message.message);
  // No channel is asked for where its name would not be shown: a continued row has no name line,
  // and an own message says "you" instead.
  const named = useChannelInfo(continues || message.send ? undefined : sender);
  // Used in one of two places: where the picture would be in a continued row, else at the end of
  // the name line.
  const time = <time className="vz-message__time">{dateFormat(new Date(message.timestamp * 1000), 'hh:mm')}</time>;

  return (
    <article className={classNames('vz-message', continues && 'vz-message--next')} {...marksOf(message)}>
      {continues ? time : <VZAvatar channel={sender} />}
      <div className="vz-message__body">
        {!continues && (
          <header className={classNames('vz-message__who', message.send && 'vz-message__who--own')}>
            <span>{message.send ? t('base.revoke.you') : channelNameText(named)}</span>
            {isBot(message.fromUID) && <AiBadge size="small" />}
            {time}
          </header>
        )}
        <MessageText message={message} />
        {message.status === MessageStatus.failed && (
          <p className="vz-failure" role="alert">
            <CircleAlert size={16} aria-hidden />
            {t(failureKeyOf(message))}
            <VZButton size="sm" onClick={() => onResend(message.message)}>
              {t('base.message.sendAgain')}
            </VZButton>
          </p>
        )}
      </div>
    </article>
  );
}

/**
 * Turns the reason of a failed sending into a text. The same code can read differently:
 * `reasonNotInWhitelist` asks to add the bot as a friend in a direct chat with a bot, but says
 * "muted" in a group. An unlisted or absent code gets the general text.
 */
function failureKeyOf({ reasonCode, channel }: MessageWrap): TextKey {
  switch (reasonCode) {
    case MessageReasonCode.reasonSubscriberNotExist:
      return 'base.messageBase.error.removedFromGroup';
    case MessageReasonCode.reasonNotAllowSend:
    case MessageReasonCode.reasonNotInWhitelist:
    case MessageReasonCode.reasonInBlacklist:
      return channel.channelType === CHANNEL_TYPE_PERSON && isBot(channel.channelID)
        ? 'base.messageBase.error.addBotFriendFirst'
        : 'base.messageBase.error.muted';
    case MessageReasonCode.reasonSystemError:
      return 'base.messageBase.error.system';
    default:
      return 'base.message.notSent';
  }
}
