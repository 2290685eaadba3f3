/*
 * Shows the notice of a new thread as a card with a preview, the thread's name, its number of
 * replies and a few faces. The notice supplies what was true when it was sent, and the cached
 * channel information renews name and count. A click first checks whether the thread can still be
 * opened, then leads to the panel or the conversation; a later click on any such card overrides
 * one still waiting.
 */
import { MessageSquareText } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { fetchCurrentImChannelInfo, getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { useLateCode } from '@/framework/late/useLateCode';
import { useI18n } from '@/framework/text/I18nProvider';
import { getImChannelDisplayName, personName } from '@/im/channels/channelName';
import { useChannelChanges, useChannelInfo } from '@/im/channels/useChannelInfo';
import { threadChannel } from '@/im/threads/archiveState';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { Channel } from '@/imClient/records';
import { CardOpener, MessageCard } from '../cards/MessageCard';
import type { CellProps } from '../contracts';
import { textReader } from '../digest/textReader';
import { MessageRow } from '../row/MessageRow';
import { personSending } from '../webhook/webhookSender';
import { followReplies, replyCountOf } from './replyCount';
import { whyThreadIsShut } from './threadCheck';
import type { ThreadCreatedContent } from './threadCreatedContent';
import './ThreadCreatedCell.css';

const SHOWN_PEOPLE = 3;

/** One for the page: of two threads that are asked for, the later one opens, whichever answer comes first. */
let lastOpening: AbortController | undefined;

export function ThreadCreatedCell({ message, context }: CellProps) {
  const { t } = useI18n();
  const thread = message.content as ThreadCreatedContent;
  // The creator may differ from the sender of the notice, who stands in only when no creator is
  // given.
  const uid = thread.from_uid || message.fromUID;
  // It may have been renamed since. What nobody has asked for yet isn't fetched for the notice alone.
  const channel = threadChannel(thread.channel_id);
  // An uncached channel is withheld from the hook.
  const { info } = useChannelInfo(getCurrentImChannelInfo(channel) && channel);
  // Listens even when the hook above got no channel, so information that arrives later renders the
  // card again, and then the cache has it.
  useChannelChanges(channel);
  // `followReplies` returns the function that stops it, which React calls when the card goes or
  // gets another content.
  useEffect(() => followReplies(thread), [thread]);
  const readText = useLateCode(textReader);
  // Until the reader's code has loaded, the content is shown as it was written.
  const preview = readText?.(thread.content) ?? thread.content;
  // Called for its effect alone: the name below is read by `personName`.
  useChannelInfo(personSending(uid), { chat: message.channel });
  const creator = { uid, name: personName(uid, thread.from_name, message.channel) || t('base.threadCreated.user') };

  const opening = useRef<AbortController>(undefined);
  // A card that goes away gives up its own opening, not one that another card has begun since.
  useEffect(() => () => opening.current?.abort(), []);

  async function open() {
    // Gives up the opening before this one, whichever card began it.
    lastOpening?.abort();
    lastOpening = opening.current = new AbortController();
    // Kept in a local, as another click may replace `opening.current` during the wait below.
    const { signal } = opening.current;
    const complain = beginDeed('base.threadPanel.openFailedRetry');
    const obstacle = await whyThreadIsShut(thread.channel_id);
    // The check itself isn't stopped by the abort; its answer is dropped here, so an outdated
    // click neither opens a thread nor complains.
    if (signal.aborted) return;
    // A thread that is shut ends in a warning. Otherwise the context's panel is preferred, and a
    // context without one gets the whole conversation.
    if (obstacle) complain(obstacle, { tone: 'warning' });
    else if (context.openThreadPanel) context.openThreadPanel(thread.channel_id, thread.thread_name);
    else ZERuv.endpoints.showConversation(new Channel(thread.channel_id, thread.channel_type));
  }

  return (
    <MessageRow message={message} context={context} author={creator}>
      <MessageCard className="vz-thread-card" aria-label={thread.conversationDigest}>
        <p className="vz-thread-card__preview">{preview || t('base.threadCreated.created')}</p>
        <CardOpener
          className="vz-thread-card__link"
          data-takes-focus
          onPointerEnter={() => fetchCurrentImChannelInfo(channel).catch(() => undefined)}
          onClick={open}
        >
          <MessageSquareText size={16} />
          <span className="vz-thread-card__name">{getImChannelDisplayName(info) || thread.thread_name}</span>
          <span className="vz-thread-card__count">
            {t('base.threadCreated.replyCount', { values: { count: replyCountOf(thread, info) } })}
          </span>
          <span className="vz-thread-card__people">
            {peopleOf(thread).map((uid) => (
              <VZAvatar key={uid} channel={{ channelID: uid, channelType: CHANNEL_TYPE_PERSON }} size={20} />
            ))}
          </span>
        </CardOpener>
      </MessageCard>
    </MessageRow>
  );
}

/**
 * Without participants the sender of the last message stands in, and if that is missing too, the
 * empty id is filtered out and no face shows. Repeats go before the cut: a, b, a, c, d gives a, b,
 * c.
 */
function peopleOf({ participants, last_message }: ThreadCreatedContent): string[] {
  const uids = participants.length > 0 ? participants.map(({ uid }) => uid) : [last_message?.from_uid ?? ''];
  return [...new Set(uids)].filter(Boolean).slice(0, SHOWN_PEOPLE);
}
