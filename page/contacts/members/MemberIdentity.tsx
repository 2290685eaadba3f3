/*
 * Draws who a member is: the picture, the name and the marks that apply. The marks for a verified
 * name, a guest's space and a role are components of their own, which take the whole member and
 * draw nothing when they don't apply, so rows and tiles can place them without a check.
 */
import type { ReactNode } from 'react';
import { AiBadge } from '@/framework/controls/AiBadge';
import { CutText } from '@/framework/controls/CutText';
import { RealnameVerifiedBadge } from '@/framework/controls/RealnameVerifiedBadge';
import { Tag } from '@/framework/controls/Tag';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { isRealnameVerified } from '@/framework/people/displayName';
import { useI18n } from '@/framework/text/I18nProvider';
import { memberName } from '@/im/channels/channelName';
import { GroupRole, isGroupManagerOrOwner } from '@/im/model/roles';
import type { Subscriber } from '@/imClient/records';
import { guestSpaceOf, isBotAdmin, isBotMember, personOf } from './memberFacts';
import './members.css';

/** Picture, name and marks of a member in a row. `badge` sits on the picture's corner. */
export function MemberIdentity({ member, badge }: { member: Subscriber; badge?: ReactNode }) {
  const { t } = useI18n();
  return (
    <span className="vz-member">
      <span className="vz-member__face">
        <VZAvatar lazy channel={personOf(member)} />
        {badge}
      </span>
      <CutText className="vz-member__name">{memberName(member)}</CutText> <VerifiedMark member={member} />
      <GuestSpace member={member} />
      {isBotMember(member) && <AiBadge />}
      {isBotAdmin(member) && <Tag tone="success">{t('base.subscribers.botAdmin')}</Tag>}
      <RoleLabel member={member} className="vz-member__role" />
    </span>
  );
}

export function VerifiedMark({ member: { orgData } }: { member: Subscriber }) {
  // A member without `orgData` is passed on as undefined, not as an error.
  return (
    isRealnameVerified({ realname_verified: orgData?.realname_verified }) && <RealnameVerifiedBadge variant="icon" />
  );
}

export function GuestSpace({ member }: { member: Subscriber }) {
  const space = guestSpaceOf(member);
  return space && <CutText className="vz-member__space">{`@${space}`}</CutText>;
}

export function RoleLabel({ member: { role }, className }: { member: Subscriber; className: string }) {
  const { t } = useI18n();
  // The choice below tells only the owner from the rest, so without this check an ordinary member
  // would be labelled a manager.
  if (!isGroupManagerOrOwner(role)) return null;
  return (
    <span className={className}>{t(`base.subscribers.role.${role === GroupRole.owner ? 'owner' : 'manager'}`)}</span>
  );
}
