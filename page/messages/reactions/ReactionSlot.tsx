/*
 * Draws a row of chips under a message, one for each reaction key with the names of those who gave
 * it, and one to add another. Reactions are read from the message record, and read again when the
 * bus announces an update. A chip's press toggles the user's own reaction through the controller,
 * while the last chip opens the picker. The remote config decides whether the row shows and
 * whether it can be changed.
 */
import { createLucideIcon } from 'lucide-react';
import { type MouseEvent, useSyncExternalStore } from 'react';
import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { useRemoteConfig } from '@/framework/config/useRemoteConfig';
import { Chip } from '@/framework/controls/Chip';
import { classNames } from '@/framework/controls/classNames';
import { Tooltip } from '@/framework/controls/Tooltip';
import { useI18n } from '@/framework/text/I18nProvider';
import { useChannelInfo } from '@/im/channels/useChannelInfo';
import { DefaultEmojiService } from '@/im/emoji/emojiService';
import { canReadMessageReaction, canWriteMessageReaction } from '@/im/reactions/reactionCapability';
import type { ChannelRef } from '@/imClient/channelIds';
import type { Message } from '@/imClient/records';
import { aggregateReactions, formatUserSummary, nameSeparator } from './aggregate';
import { openReactionPicker } from './reactionMenu';
import { isMessageReactionChannelSupported, MESSAGE_REACTION_UPDATED_EVENT, messageReactionController } from './toggle';
import './ReactionSlot.css';

/** Each text has one, mostly unseen, so it is drawn with a single line. */
const SmilePlus = createLucideIcon('smile-plus', [
  [
    'path',
    {
      key: 'all',
      d: 'M13.267 2.08a10 10 0 1 0 8.653 8.653M15 10V9M16 5h6M16.472 15a6 6 0 0 1-8.943 0M19 2v6M9 10V9',
    },
  ],
]);

/** A message can have thousands. What the user gave shows in any case. */
const MAX_DRAWN = 100;

/**
 * Stands outside the component to stay the same function: a new one on each render would make
 * React unsubscribe and subscribe again.
 */
const subscribe = (onChange: () => void) => subscribeBus(MESSAGE_REACTION_UPDATED_EVENT, onChange);

/** The reactions under a text. Nothing for a message that the service hasn't stored, or where there are none to have. */
export function ReactionSlot({ message, channel }: { message: Message; channel: ChannelRef }) {
  const { t, locale } = useI18n();
  // React compares this value by identity. An update must therefore put a new list on the record,
  // as a change within the old one would not redraw the slot. The event reaches all mounted slots,
  // but those whose list is the same stay as they are.
  const reactions = useSyncExternalStore(subscribe, () => message.zunoReactions);
  // Without reactions there are no names to show, so no chat is passed. The hook itself must still
  // run on each render.
  useChannelInfo(undefined, { chat: reactions?.length ? channel : undefined });
  const canRead = useRemoteConfig((config) => canReadMessageReaction(config.messageReaction));
  const canWrite = useRemoteConfig((config) => canWriteMessageReaction(config.messageReaction));
  const groups = aggregateReactions(reactions, ZERuv.loginInfo.uid, channel);

  // With 130 groups and the user's own at place 120, 101 chips are drawn and the rest is told as
  // `+29`.
  const shown = groups.filter(({ hasMine }, place) => place < MAX_DRAWN || hasMine);

  // The returns come after the hooks, which React needs in the same order on each render. Without
  // the right to read nothing shows, even if writing is allowed.
  if (!canRead || !message.messageID || !isMessageReactionChannelSupported(channel.channelType)) return null;
  // An empty row is worth drawing only for its add chip.
  if (groups.length === 0 && !canWrite) return null;

  function pick({ currentTarget }: MouseEvent) {
    // Uses the chip's corner and not the pointer's place, so a press by keyboard gives a usable
    // point too.
    const { x, y } = currentTarget.getBoundingClientRect();
    openReactionPicker(message, channel, { x, y });
  }

  const addLabel = t('base.module.contextMenus.react');
  return (
    <div className={classNames('vz-reactions', groups.length === 0 && 'vz-reactions--none')}>
      {shown.map(({ reactionKey, names, hasMine }) => (
        <Tooltip key={reactionKey} content={names.join(nameSeparator(locale))}>
          <Chip
            pressed={hasMine}
            disabled={!canWrite}
            onClick={() => void messageReactionController.toggle(message, reactionKey, channel)}
          >
            <ReactionIcon emoji={reactionKey} />
            <span className="vz-reactions__names">{formatUserSummary(names, locale)}</span>
          </Chip>
        </Tooltip>
      ))}
      {groups.length > shown.length && <span>{`+${groups.length - shown.length}`}</span>}
      {canWrite && (
        <Chip className="vz-reactions__add" aria-label={addLabel} title={addLabel} onClick={pick}>
          <SmilePlus aria-hidden />
        </Chip>
      )}
    </div>
  );
}

function ReactionIcon({ emoji }: { emoji: string }) {
  const service = DefaultEmojiService.shared;
  // A custom key without a picture leaves this falsy, and is then drawn as its text like a plain
  // emoji.
  const image = service.isCustomEmoji(emoji) && service.getImage(emoji);
  return image ? (
    <img className="vz-reactions__icon" src={image} alt={emoji} draggable={false} />
  ) : (
    <span className="vz-reactions__icon">{emoji}</span>
  );
}
