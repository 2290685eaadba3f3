import { SearchX, Users } from 'lucide-react';
import { useState } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { EmptyState } from '@/framework/controls/EmptyState';
import { LongList } from '@/framework/controls/LongList';
import { Skeleton } from '@/framework/controls/Skeleton';
import { useRowFocus } from '@/framework/controls/useRowFocus';
import { useI18n } from '@/framework/text/I18nProvider';
import type { TextKey } from '@/framework/text/i18n';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import type { Channel, Subscriber } from '@/imClient/records';
import { PageFailure } from '../channelSettings/PageFailure';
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
  removeAction?: { canRemove(member: Subscriber): boolean; onRemove(member: Subscriber): void };
}

/** The members of a group, to look at or to choose from. */
export function SubscriberList(props: SubscriberListProps) {
  const { channel, texts = PLAIN_TEXTS, onSelect, singleSelect, removeAction } = props;
  const { t } = useI18n();
  const list = useViewModel(() => new SubscriberListVM(channel, props));
  const onScroll = useLoadingNearEnd(list);
  const { handlers, tabIndexOf } = useRowFocus(list.subscribers.length);
  const [selected, setSelected] = useState<Subscriber[]>([]);

  function toggle(member: Subscriber) {
    const others = selected.filter(({ uid }) => uid !== member.uid);
    const next = others.length < selected.length ? others : [member, ...(singleSelect ? [] : others)];
    setSelected(next);
    onSelect?.(next);
  }

  function drawRow(member: Subscriber, index: number) {
    const tabIndex = tabIndexOf(index);
    if (onSelect) {
      const checked = selected.some(({ uid }) => uid === member.uid);
      return <MemberChoiceRow member={member} checked={checked} tabIndex={tabIndex} onToggle={() => toggle(member)} />;
    }
    return (
      <MemberRow
        member={member}
        tabIndex={tabIndex}
        onOpen={() => ZERuv.shared.baseContext?.showUserInfo(member.uid, channel)}
        onRemove={removeAction?.canRemove(member) ? () => removeAction.onRemove(member) : undefined}
      />
    );
  }

  function drawMembers() {
    if (list.subscribers.length > 0) {
      return (
        <LongList
          key={list.keyword}
          className="vz-members__rows"
          items={list.subscribers}
          rowHeight={MEMBER_ROW_HEIGHT}
          keyOf={({ uid }) => uid}
          listProps={{ 'aria-label': t('base.subscribers.memberList') }}
          onScroll={onScroll}
          {...handlers}
        >
          {drawRow}
        </LongList>
      );
    }
    if (list.loading) return <Skeleton face={32} label={t('base.common.loading')} />;
    if (list.loadError) {
      return <PageFailure reason={t('base.subscribers.removalLoadFailed')} onRetry={list.loadMoreSubscribersIfNeed} />;
    }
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
