/*
 * Renders the user's spaces as rows and offers to join or create another. SpaceListVM holds the
 * list, the loading state and what the two dialogs show, while the choice of a space belongs to
 * the host: a click goes out through onSelect, and the highlight moves once a new selectedSpaceId
 * comes back. A space joined in the list's own dialog takes the same way out, after a reload. The
 * parent can start a reload itself through the ref.
 */
import { Link, LogIn, Plus } from 'lucide-react';
import { type Ref, useImperativeHandle } from 'react';
import { Field } from '@/framework/controls/Field';
import { MenuSeparator } from '@/framework/controls/Menu';
import { Spinner } from '@/framework/controls/Spinner';
import { Tooltip } from '@/framework/controls/Tooltip';
import { VZButton } from '@/framework/controls/VZButton';
import { VZModal } from '@/framework/controls/VZModal';
import { useI18n } from '@/framework/text/I18nProvider';
import { useLatest } from '@/framework/viewModel/useLatest';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import type { SpaceRecord } from '@/im/spaces/spaceRecords';
import { CopyField } from '../CopyField';
import { copyInvite, inviteLinkOf } from '../inviteSharing';
import { JoinSpaceModalConnected } from '../join/JoinSpaceModalConnected';
import { ActionListItem } from '../rows/ActionListItem';
import { SpaceItem } from '../rows/SpaceItem';
import { useCanCreateSpace } from '../useCanCreateSpace';
import { type SpaceInvitation, type SpaceListHost, SpaceListVM } from './SpaceListVM';
import '../forms.css';
import './panels.css';

/**
 * The inherited host fields reach the view model through useLatest. The create and join callbacks
 * are used by the component alone, which is why they are split off before the rest becomes the
 * host.
 */
interface SpaceListProps extends SpaceListHost {
  ref?: Ref<Pick<SpaceListVM, 'loadSpaces'>>;
  onCreateClick: () => void;
  /** Replaces the list's own join dialog. */
  onJoinClick?: () => void;
}

/** The user's spaces, each with an invite action, and the two ways to a further one. */
export function SpaceList({ ref, onCreateClick, onJoinClick, ...host }: SpaceListProps) {
  const { t } = useI18n();
  const latestHost = useLatest(host);
  const vm = useViewModel(() => new SpaceListVM(latestHost));
  const canCreate = useCanCreateSpace();
  // The handle is the whole view model, though the ref's type narrows it to loadSpaces.
  useImperativeHandle(ref, () => vm, [vm]);

  // Undefined while the first load runs, and also when the host's id is not in the list. The title
  // then falls back to the general "switch" text, and no row is highlighted.
  const selected = vm.spaces.find((space) => space.space_id === host.selectedSpaceId);
  const title = selected?.name ?? t('base.navRail.spaceSwitcher.switch');

  // The spinner replaces the rows during a reload too, and the rows of the previous list return if
  // that reload fails. A max_users of 0 or less counts as no limit: 6 members with a maximum of 50
  // use the text with both numbers, 6 with a maximum of 0 the plain count.
  return (
    <section className="vz-space-panel vz-space-list">
      <h2 className="vz-space-list__title" title={title}>
        {title}
      </h2>
      <div className="vz-space-list__rows">
        {vm.loading ? (
          <Spinner className="vz-space-list__spinner" label={t('base.spaceMembers.loading')} />
        ) : (
          vm.spaces.map((space) => (
            <SpaceItem
              key={space.space_id}
              name={space.name}
              logo={space.logo}
              meta={t(space.max_users > 0 ? 'base.spaceList.memberLimit' : 'base.spaceList.memberCount', {
                values: { count: space.member_count, max: space.max_users },
              })}
              selected={space === selected}
              actions={<InviteTrigger vm={vm} space={space} />}
              onClick={() => host.onSelect(space)}
            />
          ))
        )}
      </div>
      <div>
        <MenuSeparator />
        <ActionListItem
          variant="join"
          icon={<LogIn size={16} />}
          label={t('base.spaceList.joinSpace')}
          desc={t('base.spaceList.joinSpaceDesc')}
          onClick={onJoinClick ?? (() => vm.setJoinModal(true))}
        />
        {canCreate && (
          <ActionListItem
            variant="create"
            icon={<Plus size={16} />}
            label={t('base.spaceList.createSpace')}
            desc={t('base.spaceList.createSpaceDesc')}
            onClick={onCreateClick}
          />
        )}
      </div>
      <JoinSpaceModalConnected
        visible={vm.showJoinModal}
        onClose={() => vm.setJoinModal(false)}
        onSuccess={(spaceId) => void vm.selectJoined(spaceId)}
      />
      {vm.invitation && <InviteDialog {...vm.invitation} onClose={() => vm.closeInvitation()} />}
    </section>
  );
}

/** Never disabled: it keeps the focus, so that the invite dialog can hand it back. */
function InviteTrigger({ vm, space }: { vm: SpaceListVM; space: SpaceRecord }) {
  const { t } = useI18n();
  const label = t('base.spaceList.inviteMembers');
  // Compares ids, so the spinner appears in the row whose invitation is being created. The other
  // rows look idle, but the view model ignores their clicks until that request is settled.
  const busy = vm.inviteLoading === space.space_id;
  return (
    <Tooltip content={label} placement="right">
      <VZButton
        variant="ghost"
        iconOnly
        icon={busy ? <Spinner /> : <Link />}
        aria-label={label}
        aria-busy={busy}
        onClick={() => void vm.invite(space)}
      />
    </Tooltip>
  );
}

/**
 * Mounted only while the view model holds an invitation, hence the constant visible: closing
 * clears the invitation and removes the dialog. The field copies the code as it is, the button a
 * link built from it, and each has its own confirmation text.
 */
function InviteDialog({ spaceName, code, onClose }: SpaceInvitation & { onClose: () => void }) {
  const { t } = useI18n();
  return (
    <VZModal visible title={t('base.spaceList.inviteTitle', { values: { name: spaceName } })} onCancel={onClose}>
      <div className="vz-space-form">
        <Field label={t('base.spaceList.inviteCode')}>
          <CopyField
            value={code}
            copyLabel={t('base.spaceList.copy')}
            onCopy={() => void copyInvite(code, 'base.spaceList.inviteCodeCopied')}
          />
        </Field>
        <VZButton
          variant="primary"
          block
          autoFocus
          onClick={() => void copyInvite(inviteLinkOf(code), 'base.spaceList.inviteLinkCopied')}
        >
          {t('base.spaceList.copyInviteLink')}
        </VZButton>
      </div>
    </VZModal>
  );
}
