/*
 * Lists the members of a team summary with their progress and offers what the viewer may do: add
 * someone, leave, answer an invitation or remove another member. MemberStatus decides whether the
 * section appears at all, MemberActions adds the buttons beside its title, and MemberRow draws one
 * person. They share the detail state and send changes to actions.task; leaving and removing are
 * confirmed in a popover first.
 */
import { UserMinus } from 'lucide-react';
import { ConfirmPopover } from '@/framework/controls/ConfirmPopover';
import { IconButton } from '@/framework/controls/IconButton';
import { Spinner } from '@/framework/controls/Spinner';
import { Tag } from '@/framework/controls/Tag';
import type { Tone } from '@/framework/controls/ToneIcon';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import type { TextKey } from '@/framework/text/i18n';
import { usePersonName } from '../../citations/PersonName';
import type { SummaryMember, SummaryMemberStatus } from '../../service/records';
import { formatDate } from '../../service/times';
import { useDetail } from '../detailContext';
import { endedInVain, isCreator, isMultiCollab, ownParticipation } from '../model/detailRules';
import { InvitationAnswers } from './TeamButtons';

/**
 * Kept apart from the table because it also serves as the fallback for a status that the table
 * lacks.
 */
const PENDING = ['summary.memberStatus.pending', 'warning'] as const;

/**
 * The Record type makes the compiler ask for an entry when a status is added to
 * SummaryMemberStatus. The tone may be left out, as for processing.
 */
const STATUS: Record<SummaryMemberStatus, readonly [TextKey, Tone?]> = {
  pending: PENDING,
  accepted: ['summary.memberStatus.accepted', 'success'],
  declined: ['summary.memberStatus.declined', 'error'],
  processing: ['summary.memberStatus.processing'],
  completed: ['summary.memberStatus.completed', 'success'],
  submitted: ['summary.memberStatus.submitted', 'success'],
};

/** Who takes part in a team summary, and how far each is. */
export function MemberStatus() {
  const { t } = useI18n();
  const { state } = useDetail();
  const { members, membersLoading } = state;
  // A single member makes no list. With none and loading under way the section shows a spinner;
  // with one and nothing loading it is hidden; with two it is shown, loading or not.
  if (!isMultiCollab(state) || (members.length < 2 && !membersLoading)) return null;
  return (
    <section>
      <div className="vz-summary-detail__head">
        <h3>{t('summary.detail.memberStatus')}</h3>
        <MemberActions />
      </div>
      {members.length === 0 && <Spinner size="sm" />}
      <ul className="vz-summary-detail__members">
        {members.map((member) => (
          <MemberRow key={member.user_id} member={member} />
        ))}
      </ul>
    </section>
  );
}

function MemberActions() {
  const { t } = useI18n();
  const { state, actions } = useDetail();
  const { permissions, creator_id } = state.detail ?? {};
  // A known creator is required first, so that nobody is offered to leave before the detail has
  // arrived. The creator cannot leave, and neither can a viewer who takes no part.
  const canLeave = Boolean(creator_id) && !isCreator(state) && ownParticipation(state) !== undefined;
  return (
    <>
      {permissions?.can_add_member && (
        <VZButton size="sm" variant="ghost" onClick={() => actions.task.openAddMember()}>
          {t('summary.detail.addMember')}
        </VZButton>
      )}
      {canLeave && (
        <ConfirmPopover
          title={t('summary.detail.leaveTask')}
          content={t('summary.detail.leaveConfirm')}
          danger
          onConfirm={() => actions.task.leave()}
        >
          {(trigger) => (
            <VZButton size="sm" variant="ghost" danger {...trigger}>
              {t('summary.detail.leaveTask')}
            </VZButton>
          )}
        </ConfirmPopover>
      )}
    </>
  );
}

/**
 * The answers to an invitation appear just in the viewer's own row. The remove button skips that
 * row and the creator's: if ann created the task and bo may remove members, bo sees it neither
 * beside ann nor beside himself, but does beside a third member.
 */
function MemberRow({ member: { user_id, user_name, status, submitted_at } }: { member: SummaryMember }) {
  const { t } = useI18n();
  const { state, actions } = useDetail();
  const { permissions, creator_id } = state.detail ?? {};
  const isOwn = user_id === state.uid;
  const name = usePersonName(user_id, user_name);
  // The type promises an entry, but the status comes from data. Without the fallback an unknown
  // one would make the destructuring throw and the list fail to render.
  const [label, tone] = STATUS[status] ?? PENDING;
  return (
    <li>
      <span>{name}</span>
      <Tag tone={tone}>{t(label)}</Tag>
      {isOwn && status === 'pending' && !endedInVain(state) && <InvitationAnswers />}
      {submitted_at && <time>{formatDate(submitted_at)}</time>}
      {permissions?.can_remove_member && !isOwn && user_id !== creator_id && (
        <ConfirmPopover
          title={t('summary.detail.removeMember')}
          content={t('summary.detail.removeMemberConfirm')}
          danger
          onConfirm={() => actions.task.removeMember(user_id)}
        >
          {(trigger) => (
            <IconButton size="sm" danger icon={<UserMinus />} label={t('summary.detail.removeMember')} {...trigger} />
          )}
        </ConfirmPopover>
      )}
    </li>
  );
}
