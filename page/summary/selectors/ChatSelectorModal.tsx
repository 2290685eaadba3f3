/*
 * Lets the user pick either chats or people, with `mode` deciding which of two inner components is
 * drawn. Each of them creates its own view model and hands it to the shared `ChoiceDialog`, which
 * draws the tabs, the list and what is chosen. Chats are always loaded by the view model. People
 * are loaded by it too, unless the caller passes `memberCandidates`, which an effect then pushes
 * into the view model. On confirming, `vm.chosen` is copied or mapped back to the type that the
 * caller's callback takes.
 */
import { useEffect } from 'react';
import { Checkbox } from '@/framework/controls/Checkbox';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import type { ChannelRef } from '@/imClient/channelIds';
import { useSummaryMessaging } from '../port/SummaryMessagingContext';
import type { ChatCandidate } from '../service/records';
import { ChatChoiceVM } from './choice/ChatChoiceVM';
import { ChoiceDialog } from './choice/ChoiceDialog';
import { MemberChoiceVM } from './choice/MemberChoiceVM';
import { loadPeople, type MemberCandidate } from './choice/members';

export type { MemberCandidate };

const DEFAULT_MAX_SELECT = 30;

interface SelectorProps {
  /** The caller owns it, and hides the dialog after each of the calls below. */
  visible: boolean;
  maxSelect?: number;
  onCancel(): void;
}

interface ChatChoiceProps extends SelectorProps {
  /**
   * Tells the two kinds of props apart. Left out, it means chats, so only the choice of people has
   * to name its mode.
   */
  mode?: 'chats';
  selected: readonly ChatCandidate[];
  /** Offers neither threads nor direct chats. */
  groupOnly?: boolean;
  onConfirm(chats: ChatCandidate[]): void;
}

interface MemberChoiceProps extends SelectorProps {
  mode: 'members';
  selectedMembers?: readonly MemberCandidate[];
  onConfirmMembers(members: MemberCandidate[]): void;
  /** The conversation whose members are offered; without one, those of the space. */
  channel?: ChannelRef;
  // A caller that loads the people itself gives these.
  memberCandidates?: readonly MemberCandidate[];
  /** By uid, of those who have one. */
  memberRoles?: ReadonlyMap<string, number>;
  memberLoading?: boolean;
  memberLoadError?: boolean;
  /**
   * Wanted along with `memberCandidates`: without it the retry button falls back to `vm.load`,
   * which returns at once when the view model has no loader of its own.
   */
  onRetryMembers?(): void;
}

/** Chooses the chats that a summary reads, or the people who take part in it. Each opening starts anew. */
export function ChatSelectorModal(props: ChatChoiceProps | MemberChoiceProps) {
  // Drops the inner component together with its view model, so a cancelled choice leaves nothing
  // behind and the next opening reads `selected` again.
  if (!props.visible) return null;
  return props.mode === 'members' ? <MemberChoice {...props} /> : <ChatChoice {...props} />;
}

const CHAT_TABS = {
  followed: 'summary.chatSelector.followed',
  recent: 'summary.chatSelector.recent',
  group: 'summary.chatSelector.allGroups',
  direct: 'summary.chatSelector.allDirects',
} as const;

function ChatChoice({
  selected,
  maxSelect = DEFAULT_MAX_SELECT,
  groupOnly = false,
  onConfirm,
  onCancel,
}: ChatChoiceProps) {
  const { t } = useI18n();
  const vm = useViewModel(() => new ChatChoiceVM({ selected, maxSelect, groupOnly }));
  return (
    <ChoiceDialog
      vm={vm}
      title={t('summary.chatSelector.title')}
      failure={t('summary.common.loadingFailed')}
      tabTexts={CHAT_TABS}
      listKey={String(vm.includesArchived)}
      onRetry={vm.load}
      onConfirm={() => onConfirm([...vm.chosen])}
      onCancel={onCancel}
    >
      {vm.offersArchived && !groupOnly && (
        <Checkbox checked={vm.includesArchived} onChange={vm.includeArchived}>
          {t('summary.chatSelector.includeArchived')}
        </Checkbox>
      )}
    </ChoiceDialog>
  );
}

const MEMBER_TABS = {
  all: 'summary.chatSelector.allMembers',
  managers: 'summary.chatSelector.managers',
  normal: 'summary.chatSelector.normalMembers',
} as const;

/**
 * One shared map, because a default of `new Map()` in the parameters would be another object at
 * each drawing. The effect below depends on `memberRoles`, so it would run each time, and `follow`
 * notifies the listener whenever it runs.
 */
const NO_ROLES: ReadonlyMap<string, number> = new Map();

function MemberChoice({
  selectedMembers = [],
  maxSelect = DEFAULT_MAX_SELECT,
  channel,
  memberCandidates,
  memberRoles = NO_ROLES,
  memberLoading = false,
  memberLoadError = false,
  onRetryMembers,
  onConfirmMembers,
  onCancel,
}: MemberChoiceProps) {
  const { t } = useI18n();
  const messaging = useSummaryMessaging();
  // With `memberCandidates` there is no loader, and the people arrive through the effect below. A
  // channel makes the role tabs show from the start, before the roles are there.
  const vm = useViewModel(
    () =>
      new MemberChoiceVM({
        selected: selectedMembers,
        maxSelect,
        hasRoles: channel !== undefined,
        loadPeople: memberCandidates ? undefined : () => loadPeople(channel, messaging),
      }),
  );

  // An empty array still counts as given by the caller; only a missing one leaves the loading to
  // the view model.
  useEffect(() => {
    if (!memberCandidates) return;
    // Loading wins over an earlier error: with both flags set the status is 'loading', so a retry
    // is not shown as failed while it runs.
    const status = memberLoading ? 'loading' : memberLoadError ? 'failed' : 'ready';
    vm.follow(status, { members: memberCandidates, roles: memberRoles });
  }, [vm, memberCandidates, memberRoles, memberLoading, memberLoadError]);

  return (
    <ChoiceDialog
      vm={vm}
      title={t('summary.create.selectMembers')}
      failure={t('summary.workbench.notice.participantCandidatesLoadFailed')}
      tabTexts={MEMBER_TABS}
      canConfirm={vm.status === 'ready'}
      onRetry={onRetryMembers ?? vm.load}
      onConfirm={() => onConfirmMembers(vm.chosen.map(({ chat_id, name }) => ({ uid: chat_id, name })))}
      onCancel={onCancel}
    />
  );
}
