/*
 * Shows the first members of a conversation as a grid of tiles, followed by tiles for adding and
 * removing, and beneath it a button to view all when some don't fit. The members and the count
 * come from the caller. The tile for adding goes through `ZERuv.endpoints`, which is handed the
 * function that draws it, while removing and viewing all call the handlers passed in.
 */
import { Minus, Plus } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { CutText } from '@/framework/controls/CutText';
import { Tooltip } from '@/framework/controls/Tooltip';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { memberName } from '@/im/channels/channelName';
import { useChannelChanges } from '@/im/channels/useChannelInfo';
import { textOf } from '@/imClient/contents';
import type { Channel, Subscriber } from '@/imClient/records';
import { GuestSpace, RoleLabel, VerifiedMark } from './MemberIdentity';
import { personOf } from './memberFacts';
import './Subscribers.css';

/** Four rows of five, the tiles for adding and removing included. */
const SLOTS = 20;
const FACE_SIZE = 40;

interface SubscribersProps {
  channel: Channel;
  subscribers: readonly Subscriber[];
  /** Of the whole group, which may be more than the client holds. */
  count: number;
  onViewAll(): void;
  /** Absent for a viewer who may remove nobody. */
  onRemove?(): void;
}

/** The first members of a conversation as tiles. */
export function Subscribers({ channel, subscribers, count, onViewAll, onRemove }: SubscribersProps) {
  const { t } = useI18n();
  // The places left for members: 18 if there is a tile for removing, otherwise 19. The place for
  // the adding tile is set aside even if the endpoint draws none.
  const room = SLOTS - (onRemove ? 2 : 1);
  // A function and not a finished tile, because the click handler is supplied by whoever calls it.
  const drawAddTile = (open: () => void) => (
    <ActionTile
      icon={<Plus />}
      label={t('base.subscribers.addMember')}
      data-testid="group-member-add-btn"
      onClick={open}
    />
  );
  // Whether the button appears depends on the members at hand, while its label gives the count of
  // the whole group. With removal allowed, 18 members fill the grid without a button; with 19, the
  // last is left out and the button appears.
  return (
    <>
      <fieldset className="vz-member-grid" aria-label={t('base.subscribers.memberList')}>
        {subscribers.slice(0, room).map((member) => (
          <MemberTile key={member.uid} member={member} channel={channel} />
        ))}
        {ZERuv.endpoints.organizationalTool(channel, drawAddTile)}
        {onRemove && (
          <ActionTile
            icon={<Minus />}
            label={t('base.subscribers.removeMemberTitle')}
            data-testid="group-member-remove-btn"
            onClick={onRemove}
          />
        )}
      </fieldset>
      {subscribers.length > room && (
        <VZButton block variant="ghost" onClick={onViewAll}>
          {t('base.subscribers.viewAll', { values: { count } })}
        </VZButton>
      )}
    </>
  );
}

/**
 * A component for each member, since a hook can't be called inside the loop over the members.
 */
function MemberTile({ member, channel }: { member: Subscriber; channel: Channel }) {
  // For the viewer's remark.
  useChannelChanges(personOf(member));
  // An empty text becomes undefined, so the details are opened without a code and not with a blank
  // one.
  const vercode = textOf(member.orgData?.vercode) || undefined;
  const open = () => ZERuv.shared.baseContext?.showUserInfo(member.uid, channel, vercode);
  return (
    <button type="button" className="vz-member-tile" onClick={open}>
      <VZAvatar channel={personOf(member)} size={FACE_SIZE} />
      <span className="vz-member-tile__name">
        <CutText>{memberName(member)}</CutText>
        <VerifiedMark member={member} />
      </span>
      <GuestSpace member={member} />
      <RoleLabel member={member} className="vz-member-tile__role" />
    </button>
  );
}

/**
 * The icon has no words, so the label serves both as tooltip and as the button's accessible name.
 * The remaining attributes are spread last: they carry the click handler and the test id, and
 * would also override the class or the type set here.
 */
function ActionTile({ icon, label, ...attributes }: ComponentProps<'button'> & { icon: ReactNode; label: string }) {
  return (
    <Tooltip content={label}>
      <button type="button" className="vz-member-tile" aria-label={label} {...attributes}>
        <span className="vz-member-tile__action">{icon}</span>
      </button>
    </Tooltip>
  );
}
