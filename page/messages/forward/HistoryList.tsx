/*
 * Draws one level of a merged forward as rows, batch by batch, inside a gallery made from the
 * pictures of the whole level. `HistoryList` keeps how many messages are drawn; while some are
 * left, `More` stands at the end and asks for the next batch when it comes near the view.
 * Neighbouring messages of one sender form a run, and only its first row has the avatar and the
 * sender line. Each message is drawn within its own error boundary, so one that breaks doesn't
 * take the others with it.
 */
import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { AiBadge } from '@/framework/controls/AiBadge';
import { classNames } from '@/framework/controls/classNames';
import { ErrorBoundary } from '@/framework/controls/ErrorBoundary';
import { useNearView } from '@/framework/controls/useNearView';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { getTimeStringAutoShort2 } from '@/framework/format/time';
import { useI18n } from '@/framework/text/I18nProvider';
import { personName } from '@/im/channels/channelName';
import { useChannelInfo } from '@/im/channels/useChannelInfo';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import type { Message } from '@/imClient/records';
import { MessageRemark } from '../frame/MessageBase';
import { ImageGalleryProvider } from '../images/gallery';
import { collectGalleryImages } from '../images/galleryImages';
import { personSending, resolveWebhookRowDisplay, webhookFromOfMessage, webhookNameOf } from '../webhook/webhookSender';
import { type HistoryActions, HistoryMessage } from './HistoryMessage';
import type { ForwardedUser, MergeforwardContent } from './mergeforwardContent';

/** As many as anybody forwards at once. Of a longer history more are drawn as the reader comes near. */
const BATCH = { messages: 100, length: 50_000 };

/**
 * Returns the position after the last message of the batch that begins at `start`. The length is
 * checked before a message is added, so the last one may go over: digests of 49,999 and 300
 * characters are both taken, and then the batch ends. For the same reason even a huge message is
 * taken, and drawing always gets on.
 */
function endOfBatch(messages: readonly Message[], start: number): number {
  let [end, length] = [start, 0];
  while (end < messages.length && end < start + BATCH.messages && length < BATCH.length) {
    length += messages[end++]?.content.conversationDigest.length ?? 0;
  }
  return end;
}

/** One level of a history. Its pictures are a gallery of their own. */
export function HistoryList({
  content: { msgs, users },
  ...actions
}: HistoryActions & { content: MergeforwardContent }) {
  const [drawn, setDrawn] = useState(() => endOfBatch(msgs, 0));
  // Made from all messages, not just those drawn, so the gallery also has the pictures further
  // down.
  const images = useMemo(() => collectGalleryImages(msgs, { forwarded: true }), [msgs]);
  return (
    <ImageGalleryProvider scopeKey="forward" images={images}>
      {msgs.slice(0, drawn).map((message, position) => {
        // Before the first message there is nothing to compare with, so it starts a run. A sender
        // who returns after somebody else starts a new one.
        const startsRun = message.fromUID !== msgs[position - 1]?.fromUID;
        const channel = { channelID: message.fromUID, channelType: CHANNEL_TYPE_PERSON };
        const webhook = webhookFromOfMessage(message);
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: a history never changes, and its ids are the forwarder's word
          <article key={position} className={classNames('vz-history__row', startsRun && 'vz-history__row--first')}>
            {startsRun && <VZAvatar channel={channel} src={webhook && resolveWebhookRowDisplay(webhook).avatarUrl} />}
            <div className="vz-history__message">
              {startsRun && <SenderLine message={message} user={users.find(({ uid }) => uid === message.fromUID)} />}
              <ErrorBoundary fallback={<Unshown type={message.contentType} />}>
                <HistoryMessage message={message} position={position} {...actions} />
              </ErrorBoundary>
            </div>
          </article>
        );
      })}
      {drawn < msgs.length && <More key={drawn} onNear={() => setDrawn(endOfBatch(msgs, drawn))} />}
    </ImageGalleryProvider>
  );
}

/**
 * The list keys this by the number drawn, so each batch gets a fresh one. Without that, an end
 * that is still near after a batch would not change `isNear`, and the effect would not run again.
 */
function More({ onNear }: { onNear(): void }) {
  const element = useRef<HTMLDivElement>(null);
  const isNear = useNearView(element, true);
  // `onNear` is a new function at each drawing. As an effect event it is called in its latest form
  // without making the effect run again.
  const draw = useEffectEvent(onNear);
  useEffect(() => {
    if (isNear) draw();
  }, [isNear]);
  return <div ref={element} />;
}

/**
 * Stands in for a message whose view threw, and tells its type number.
 */
function Unshown({ type }: { type: number }) {
  return <MessageRemark>{useI18n().t('base.message.unknown.unsupportedWithType', { values: { type } })}</MessageRemark>;
}

/** Of a stranger nothing is ever known but the name that the history carries. */
function SenderLine({ message, user }: { message: Message; user?: ForwardedUser }) {
  const { t } = useI18n();
  // A timestamp of 1e300 becomes NaN and one of 0 stays 0. Neither is greater than 0, so the check
  // below leaves the time out.
  const { fromUID, timestamp } = message;
  const { info } = useChannelInfo(personSending(fromUID));
  // Not a number for a time beyond the calendar.
  const sentAt = new Date(timestamp * 1000).getTime();
  return (
    <div className="vz-history__sender">
      <strong>{personName(fromUID, user?.name) || webhookNameOf(message)}</strong>
      {info?.orgData.robot === 1 && <AiBadge size="small" />}
      {user?.is_external === 1 && user.source_space_name && (
        <small>
          {t('base.mergeForward.sourceLabel')} {user.source_space_name}
        </small>
      )}
      {sentAt > 0 && <time>{getTimeStringAutoShort2(sentAt, true)}</time>}
    </div>
  );
}
