/*
 * Draws the sender's avatar with its mark, as a button if the caller gave a handler and as a plain
 * picture otherwise.
 */
import type { MouseEvent, MouseEventHandler } from 'react';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { useI18n } from '@/framework/text/I18nProvider';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import type { Sender } from '../sender';
import { RobotIcon } from '../webhook/RobotIcon';

export function SenderPicture({ sender, onClick }: { sender: Sender; onClick?: MouseEventHandler }) {
  const { t } = useI18n();
  const { uid, kind, name, avatarUrl, isOnline } = sender;
  // Without a uid there is no avatar to ask for, but an empty element still takes the picture's
  // place in the row.
  if (!uid) return <span />;

  const picture = (
    <>
      <VZAvatar channel={{ channelID: uid, channelType: CHANNEL_TYPE_PERSON }} src={avatarUrl} />
      {kind === 'bot' && <RobotIcon size={10} className="vz-msg-avatar__robot" />}
      {kind === 'person' && isOnline && <span className="vz-msg-avatar__online" />}
    </>
  );
  if (!onClick) return <span className="vz-msg-avatar">{picture}</span>;
  return (
    <button
      type="button"
      className="vz-msg-avatar"
      aria-label={t('base.conversation.avatarMenu.open', { values: { name } })}
      aria-haspopup="menu"
      onClick={onClick}
      onContextMenu={swallow}
    >
      {picture}
    </button>
  );
}

/**
 * Keeps a right click on the picture from reaching the row, which would open the message's menu,
 * and keeps the browser's own menu shut.
 */
function swallow(event: MouseEvent): void {
  event.preventDefault();
  event.stopPropagation();
}
