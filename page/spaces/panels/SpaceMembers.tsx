/*
 * Shows a space's roster with the actions that the signed-in user may take on each member.
 * SpaceMembersVM loads the roster and carries out the changes; this code turns its flags into
 * disabled buttons, messages and rows. The user's role comes from the host, not from the roster,
 * and memberRights decides with it which buttons a row gets. The view model checks those rights
 * again before it sends a change, so a hidden button is not the only barrier.
 */
import { UserPlus } from 'lucide-react';
import { useEffect, useId } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { EmptyState } from '@/framework/controls/EmptyState';
import { LongList } from '@/framework/controls/LongList';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useLatest } from '@/framework/viewModel/useLatest';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { VZViewQueueHeader } from '@/framework/viewQueue/VZViewQueueHeader';
import { isSpaceOwner, SPACE_ROLE_ADMIN, SPACE_ROLE_MEMBER } from '@/im/model/roles';
import type { SpaceMemberRecord } from '@/im/spaces/spaceRecords';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { canManageRoles, canRemoveMember } from './memberRights';
import { type SpaceMembersHost, SpaceMembersVM } from './SpaceMembersVM';
import './panels.css';

/**
 * Passed to LongList as the height of a row in pixels; the test that scrolls a long roster counts
 * on the same number.
 */
const ROW_HEIGHT = 48;

/** Lists a space's members, and lets its owner and administrators change their roles or remove them. */
export function SpaceMembers(host: SpaceMembersHost) {
  // Another space is another panel: nothing that was started for the old one reaches it.
  return <MembersPanel key={host.space.space_id} {...host} />;
}

/**
 * Lives as long as the space id stays the same. A new name or role arrives as a further render
 * with the same view model, which reads it through latestHost.
 */
function MembersPanel(host: SpaceMembersHost) {
  const { t } = useI18n();
  const { name, role } = host.space;
  const latestHost = useLatest(host);
  const vm = useViewModel(() => new SpaceMembersVM(latestHost));
  // Built anew on each render, so a changed role alters the buttons at once, without a reload.
  const user = { uid: ZERuv.loginInfo.uid, role };
  // biome-ignore lint/correctness/useExhaustiveDependencies: a question asked under another role no longer stands
  useEffect(() => vm.dismissConfirmation(), [vm, role]);

  // Loading and failure both come with an empty member list, so neither message stands above
  // outdated rows. "Back" is blocked only while a change runs, whereas "Invite" is also blocked by
  // an open question: leaving withdraws the question, so that may go ahead.
  return (
    <section className="vz-space-panel">
      <VZViewQueueHeader
        title={t('base.spaceMembers.title', { values: { name } })}
        backDisabled={vm.changing}
        onBack={() => vm.handleClose()}
        action={
          <VZButton icon={<UserPlus />} disabled={vm.locked} onClick={() => void vm.handleInvite()}>
            {t('base.spaceMembers.invite')}
          </VZButton>
        }
      />
      {vm.loading && (
        <p className="vz-space-members__loading" role="status">
          {t('base.spaceMembers.loading')}
        </p>
      )}
      {vm.loadError && (
        <EmptyState
          error
          title={t('base.spaceMembers.loadFailed')}
          action={<VZButton onClick={() => void vm.loadMembers()}>{t('base.spaceMembers.retry')}</VZButton>}
        />
      )}
      <LongList className="vz-space-members" items={vm.members} rowHeight={ROW_HEIGHT} keyOf={({ uid }) => uid}>
        {(member) => (
          <MemberRow
            vm={vm}
            member={member}
            removable={canRemoveMember(user, member)}
            managesRoles={canManageRoles(user)}
          />
        )}
      </LongList>
    </section>
  );
}

/**
 * The two rights are worked out by the panel, because they depend on the user as well as on the
 * member.
 */
interface MemberRowProps {
  vm: SpaceMembersVM;
  member: SpaceMemberRecord;
  removable: boolean;
  managesRoles: boolean;
}

function MemberRow({ vm, member: { uid, name, avatar, role }, removable, managesRoles }: MemberRowProps) {
  const { t } = useI18n();
  const nameId = useId();
  const rank = rankOf(role);
  const isAdmin = rank === 'admin';
  // The buttons have the same text in many rows. The description by the name's element tells a
  // screen reader which member they concern, and the lock disables them in all rows together.
  const action = { variant: 'ghost', size: 'sm', disabled: vm.locked, 'aria-describedby': nameId } as const;
  // The role button sits inside the removable block, so a member who can't be removed gets no role
  // button either, even if the user manages roles. A member without a name is shown by uid.
  return (
    <div className="vz-space-member">
      <VZAvatar src={avatar} channel={{ channelID: uid, channelType: CHANNEL_TYPE_PERSON }} />
      <div className="vz-space-member__text">
        <div id={nameId} className="vz-space-member__name" title={name}>
          {name || uid}
        </div>
        <div className={`vz-space-member__role vz-space-member__role--${rank}`}>{t(`base.spaceMembers.${rank}`)}</div>
      </div>
      {removable && (
        <div className="vz-space-member__actions">
          {managesRoles && (
            <VZButton
              {...action}
              onClick={() => void vm.handleRoleChange(uid, isAdmin ? SPACE_ROLE_MEMBER : SPACE_ROLE_ADMIN)}
            >
              {t(isAdmin ? 'base.spaceMembers.cancelAdmin' : 'base.spaceMembers.setAdmin')}
            </VZButton>
          )}
          <VZButton {...action} className="vz-space-panel__danger" onClick={() => vm.handleRemove(uid)}>
            {t('base.spaceMembers.remove')}
          </VZButton>
        </div>
      )}
    </div>
  );
}

/**
 * Ownership is tested first, and a number that is neither the owner's nor the administrator's
 * counts as a member. The result serves as both the end of the CSS class and the end of the text
 * key, so renaming a rank means changing those too.
 */
function rankOf(role: number): 'creator' | 'admin' | 'member' {
  if (isSpaceOwner(role)) return 'creator';
  return role === SPACE_ROLE_ADMIN ? 'admin' : 'member';
}
