/*
 * Lets the viewer tick the members to remove, in groups that can be folded. One view model holds
 * the groups, the ticks, the folding and the paging; the components read it while drawing and call
 * it on clicks. Beneath the groups comes a button for more or a notice of failure, and when there
 * is no group, a message says why.
 */
import { ChevronDown, ChevronRight, SearchX, Users } from 'lucide-react';
import { useRef } from 'react';
import { EmptyState } from '@/framework/controls/EmptyState';
import { IconButton } from '@/framework/controls/IconButton';
import { Spinner } from '@/framework/controls/Spinner';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { MemberSearchField, MembersFailure, useLoadingNearEnd } from './listParts';
import { type MemberRemovalOptions, MemberRemovalVM } from './MemberRemovalVM';
import { MemberCheckbox } from './MemberRow';
import { MAX_OTHERS_GROUP_SIZE, type RemovalGroup } from './removalRules';

/**
 * Looked up by the group's id, so a new kind of group needs an entry here.
 */
const LABELS = {
  myBots: 'base.subscribers.groupMyBotsWithCount',
  others: 'base.subscribers.groupOtherMembersWithCount',
} as const;

/** The members whom the viewer may remove, to be ticked. */
export function MemberRemovalList(options: MemberRemovalOptions) {
  const vm = useViewModel(() => new MemberRemovalVM(options));
  const onScroll = useLoadingNearEnd(vm);
  // The getter groups the members anew at each read. Reading it once lets the rows and the checks
  // of the length below agree.
  const { groups } = vm;
  // With the keyword as its key, the scrolling box is a new element for each search, so the
  // results start at the top. When loading fails with no groups, the failure stands alone, without
  // a claim that nobody can be removed.
  return (
    <div className="vz-members">
      <MemberSearchField list={vm} />
      <div key={vm.keyword} className="vz-members__groups" onScroll={onScroll}>
        {groups.map((group) => (
          <Group key={group.id} vm={vm} group={group} groupCount={groups.length} />
        ))}
        {groups.length === 0 && !vm.loadError && <NobodyToRemove vm={vm} />}
        {groups.length > 0 && vm.hasMore && !vm.loadError && <LoadMore vm={vm} />}
        {vm.loadError && <MembersFailure list={vm} />}
      </div>
    </div>
  );
}

function Group({ vm, group, groupCount }: { vm: MemberRemovalVM; group: RemovalGroup; groupCount: number }) {
  const { t } = useI18n();
  const firstRow = useRef<HTMLLIElement>(null);
  const expanded = vm.isExpanded(group.id, groupCount);
  // Counts the group's total, not the rows drawn, which may be fewer in a truncated group.
  const label = t(LABELS[group.id], { values: { count: group.total } });

  function reveal() {
    // The row is looked up only when this runs. A folded group has no rows in the document, so
    // there the scrolling is handed to the view model, to follow the next drawing; an open group
    // scrolls at once.
    const scroll = () => void firstRow.current?.scrollIntoView({ block: 'nearest' });
    if (expanded) scroll();
    else vm.setExpanded(group.id, true, scroll);
  }

  return (
    <section aria-label={label}>
      <div className="vz-members__group-head">
        <button type="button" className="vz-members__group-name" onClick={reveal}>
          {label}
        </button>
        {groupCount > 1 && !vm.searching && (
          <IconButton
            size="sm"
            tooltip={false}
            icon={expanded ? <ChevronDown /> : <ChevronRight />}
            label={t(expanded ? 'base.subscribers.collapseGroup' : 'base.subscribers.expandGroup')}
            onClick={() => vm.setExpanded(group.id, !expanded)}
          />
        )}
      </div>
      {expanded && (
        <ul className="vz-members__plain-list">
          {group.subscribers.map((member, index) => (
            <li key={member.uid} ref={index === 0 ? firstRow : undefined}>
              <MemberCheckbox member={member} checked={vm.isSelected(member)} onToggle={() => vm.toggle(member)} />
            </li>
          ))}
        </ul>
      )}
      {expanded && group.truncated && (
        <p className="vz-members__note">
          {t('base.subscribers.othersGroupTruncated', { values: { count: MAX_OTHERS_GROUP_SIZE } })}
        </p>
      )}
    </section>
  );
}

function NobodyToRemove({ vm }: { vm: MemberRemovalVM }) {
  const { t } = useI18n();
  // The order of these checks matters: an empty list proves nothing while it is loading or has
  // further pages. If the first 5 pages of 50 hold nobody removable, the automatic loading stops,
  // and the user is offered the next page instead of being told that there is nobody.
  if (vm.loading) return <EmptyState icon={<Spinner />} title={t('base.subscribers.removalLoading')} />;
  if (vm.hasMore) {
    return (
      <EmptyState icon={<Users />} title={t('base.subscribers.removalMoreAvailable')} action={<LoadMore vm={vm} />} />
    );
  }
  // From here on the list is complete, so it can be said that nobody was found.
  if (vm.searching) return <EmptyState icon={<SearchX />} title={t('base.subscribers.removalSearchEmpty')} />;
  return <EmptyState icon={<Users />} title={t('base.subscribers.noRemovableMembers')} />;
}

function LoadMore({ vm }: { vm: MemberRemovalVM }) {
  const { t } = useI18n();
  // The handler is an arrow function held in a field, so it keeps its `this` when passed on bare.
  return (
    <VZButton className="vz-members__more" loading={vm.loading} onClick={vm.loadMoreSubscribersIfNeed}>
      {t('base.subscribers.removalLoadMore')}
    </VZButton>
  );
}
