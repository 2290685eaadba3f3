/*
 * Shows a group's members under a search field, loading more as the scrolling nears the end. With
 * `onSelect` the rows are choices; without it they open a member's details and may offer removal.
 * The view model holds the search and the pages, and `useChoice` holds who is chosen. Messages for
 * loading, failure and emptiness take the list's place only while there is nobody to list.
 */
import { SearchX, Users } from 'lucide-react';
import { ZERuv } from '@/framework/app/ZERuv';
import { EmptyState } from '@/framework/controls/EmptyState';
import { Skeleton } from '@/framework/controls/Skeleton';
import { useI18n } from '@/framework/text/I18nProvider';
import type { TextKey } from '@/framework/text/i18n';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import type { Channel, Subscriber } from '@/imClient/records';
import { PageFailure } from '../channelSettings/PageFailure';
import { RowList } from '../lists/rows';
import { useChoice } from '../picker/useChoice';
import { MemberSearchField, MembersFailure, useLoadingNearEnd } from './listParts';
import { MEMBER_ROW_HEIGHT, MemberChoiceRow, MemberRow } from './MemberRow';
import { type SubscriberListOptions, SubscriberListVM } from './SubscriberListVM';

interface MemberListTexts {
  search?: TextKey;
  empty: TextKey;
  noMatch: TextKey;
}

const PLAIN_TEXTS: MemberListTexts = {
  empty: 'base.groupManagement.noMemberMatches',
  noMatch: 'base.groupManagement.noMemberMatches',
};

interface SubscriberListProps extends Pick<SubscriberListOptions, 'filter' | 'localSearch'> {
  channel: Channel;
  texts?: MemberListTexts;
  /** Makes the list a picker. It gets the chosen members, the latest first. */
  onSelect?(members: Subscriber[]): void;
  singleSelect?: boolean;
  /**
   * Has no effect in a picker, whose rows are drawn without it.
   */
  removeAction?: { canRemove(member: Subscriber): boolean; onRemove(member: Subscriber): void };
}

/** The members of a group, to look at or to choose from. */
export function SubscriberList(props: SubscriberListProps) {
  const { channel, texts = PLAIN_TEXTS, onSelect, singleSelect, removeAction } = props;
  const { t } = useI18n();
  // The props serve as the options too. They declare no `maxAutoPages`, so with a filter the list
  // loads on until it has 50 members, the pages end or one fails.
  const list = useViewModel(() => new SubscriberListVM(channel, props));
  const onScroll = useLoadingNearEnd(list);
  // Members are told apart by uid, since a renewed list may bring new records of the same people.
  const { isChosen, toggle } = useChoice<Subscriber>(({ uid }) => uid, { onSelect, singleSelect });

  function drawRow(member: Subscriber, tabIndex: number) {
    const row = { member, tabIndex };
    if (onSelect) return <MemberChoiceRow {...row} checked={isChosen(member)} onToggle={() => toggle(member)} />;
    // Without a base context a click does nothing. An undefined `onRemove` leaves the remove
    // button out of the row.
    return (
      <MemberRow
        {...row}
        onOpen={() => ZERuv.shared.baseContext?.showUserInfo(member.uid, channel)}
        onRemove={removeAction?.canRemove(member) ? () => removeAction.onRemove(member) : undefined}
      />
    );
  }

  function drawMembers() {
    if (list.subscribers.length > 0) {
      // The keyword as key builds a new list for each search, so its scroll position and row focus
      // start afresh.
      return (
        <RowList
          key={list.keyword}
          items={list.subscribers}
          rowHeight={MEMBER_ROW_HEIGHT}
          keyOf={({ uid }) => uid}
          listProps={{ 'aria-label': t('base.subscribers.memberList') }}
          onScroll={onScroll}
        >
          {drawRow}
        </RowList>
      );
    }
    // Comes before the checks for emptiness because the list counts as loading even before its
    // first request, when nothing is known about the members yet.
    if (list.loading) return <Skeleton face={32} label={t('base.common.loading')} />;
    if (list.loadError) {
      // Takes the whole place, as there are no rows to keep. If rows are listed, they stay and the
      // failure is shown beneath them instead.
      return <PageFailure reason={t('base.subscribers.removalLoadFailed')} onRetry={list.loadMoreSubscribersIfNeed} />;
    }
    // A keyword of blanks alone doesn't count as searching and gets the text for an empty group.
    if (list.searching) return <EmptyState icon={<SearchX />} title={t(texts.noMatch)} />;
    return <EmptyState icon={<Users />} title={t(texts.empty)} />;
  }

  return (
    <div className="vz-members">
      <MemberSearchField list={list} placeholder={texts.search} />
      {drawMembers()}
      {list.loadError && list.subscribers.length > 0 && <MembersFailure list={list} />}
    </div>
  );
}
