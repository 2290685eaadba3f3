/*
 * Lets the user pick more people for a task and hands their uids to `task.addMembers`. The outer
 * component listens to the task actions and mounts the dialog only while `isAddingMembers` is set.
 * The dialog's view model loads the candidates, taken from the task's chat without those who
 * already take part, and keeps the keyword and the choice. While any deed of the task runs, the
 * choice is fixed and the dialog can't be cancelled.
 */
import { Users } from 'lucide-react';
import { CutText } from '@/framework/controls/CutText';
import { EmptyState } from '@/framework/controls/EmptyState';
import { Search } from '@/framework/controls/Search';
import { Skeleton } from '@/framework/controls/Skeleton';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { VZButton } from '@/framework/controls/VZButton';
import { VZModal } from '@/framework/controls/VZModal';
import { useUnfinishedForm } from '@/framework/leaving/useUnfinishedWork';
import { useI18n } from '@/framework/text/I18nProvider';
import { useListener, useViewModel } from '@/framework/viewModel/useViewModel';
import type { ChannelRef } from '@/imClient/channelIds';
import { ChoiceList } from '../../selectors/ChoiceList';
import { MemberChoiceVM } from '../../selectors/choice/MemberChoiceVM';
import { loadPeople } from '../../selectors/choice/members';
import { SourceType, type SummaryTask } from '../../service/records';
import { channelOfChat, channelOfSource } from '../../service/sources';
import type { SummaryDetailVM } from '../model/SummaryDetailVM';
import type { TaskActions } from './TaskActions';
import './AddMember.css';

const ROW_HEIGHT = 40;
/**
 * Shared by the skeleton and the avatars, so that faces keep their size when the rows arrive.
 */
const FACE = 24;

interface AddMemberProps {
  vm: SummaryDetailVM;
  task: TaskActions;
}

/** Offers more people for a team summary, while the user asks for it. */
export function AddMember(props: AddMemberProps) {
  useListener(props.task);
  return props.task.isAddingMembers && <AddMemberDialog {...props} />;
}

/**
 * Apart from `AddMember`, so that these hooks run only while the dialog is open.
 */
function AddMemberDialog({ vm, task }: AddMemberProps) {
  const { t } = useI18n();
  const people = useViewModel(
    () =>
      new MemberChoiceVM({
        selected: [],
        maxSelect: Number.POSITIVE_INFINITY,
        hasRoles: false,
        // Reads the detail when called, not when the dialog is built, so a retry works with the
        // participants known by then.
        loadPeople: () => loadCandidates(vm),
      }),
  );
  // For a person, `chat_id` is the uid that the service call takes.
  const uids = people.chosen.map(({ chat_id }) => chat_id);
  // Only the modal's own way of closing passes through this guard; the cancel button calls
  // `closeAddMember` directly.
  const close = useUnfinishedForm(people.isChanged, task.closeAddMember);
  return (
    <VZModal
      visible
      className="vz-add-member"
      width={420}
      title={t('summary.detail.addMember')}
      onCancel={task.isBusy ? undefined : close}
      footer={
        <>
          <VZButton disabled={task.isBusy} onClick={task.closeAddMember}>
            {t('summary.common.cancel')}
          </VZButton>
          <VZButton
            variant="primary"
            loading={task.isBusy}
            disabled={uids.length === 0}
            onClick={() => void task.addMembers(uids)}
          >
            {t('summary.common.confirm')}
          </VZButton>
        </>
      }
    >
      <Search
        autoFocus
        placeholder={t('summary.memberSelector.searchPlaceholder')}
        value={people.keyword}
        onChange={people.search}
      />
      <Candidates people={people} isFixed={task.isBusy} />
    </VZModal>
  );
}

function Candidates({ people, isFixed }: { people: MemberChoiceVM; isFixed: boolean }) {
  const { t } = useI18n();
  const { rows, status } = people;

  // The status is looked at before the rows, or an empty list would say that nobody was found
  // while loading or after a failure.
  if (status === 'loading') return <Skeleton label={t('summary.common.loading')} face={FACE} />;
  if (status === 'failed') {
    const retry = <VZButton onClick={people.load}>{t('summary.common.retry')}</VZButton>;
    return <EmptyState error title={t('summary.common.loadingFailed')} action={retry} />;
  }
  if (rows.length === 0) return <EmptyState icon={<Users />} title={t('summary.memberSelector.empty')} />;
  return (
    <ChoiceList
      items={rows}
      keyOf={({ chat }) => chat.chat_id}
      nameOf={({ chat }) => people.nameOf(chat)}
      rowHeight={ROW_HEIGHT}
      isChosen={({ chat }) => people.isChosen(chat)}
      isFull={people.isFull}
      onToggle={({ chat }) => !isFixed && people.toggle(chat)}
    >
      {({ chat }) => (
        <span className="vz-add-member__person">
          <VZAvatar channel={channelOfChat(chat)} size={FACE} lazy />
          <CutText>{people.nameOf(chat)}</CutText>
        </span>
      )}
    </ChoiceList>
  );
}

async function loadCandidates({ state: { detail }, messaging }: SummaryDetailVM) {
  const { members } = await loadPeople(addMemberTarget(detail), messaging);
  // Without a detail or participants the set is empty and nobody is left out. With a, b and c in
  // the chat and b taking part, a and c are offered.
  const taken = new Set(detail?.participants?.map(({ user_id }) => user_id));
  // The roles stay empty, in keeping with `hasRoles: false` above.
  return { members: members.filter(({ uid }) => !taken.has(uid)), roles: new Map<string, number>() };
}

/** The chat that the task came from, else the first that it reads; without one, everybody in the space is offered. */
export function addMemberTarget(detail: SummaryTask | undefined): ChannelRef | undefined {
  // The defaults stand in for undefined only. An origin without a type counts as a group chat.
  const { origin_channel_id: id, origin_channel_type: type = SourceType.GROUP_CHAT, sources = [] } = detail ?? {};
  if (id) return channelOfSource({ source_id: id, source_type: type });
  // Sources that yield no channel are passed over: if the first has none and the second is a
  // group, the group is taken.
  return sources.map(channelOfSource).find((channel) => channel !== undefined);
}
