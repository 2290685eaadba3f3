// What the member list and the removal page share: the search field, loading while scrolling, and a failed load.
import { type UIEvent, useEffect, useMemo } from 'react';
import { Notice } from '@/framework/controls/Notice';
import { Search } from '@/framework/controls/Search';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import type { TextKey } from '@/framework/text/i18n';
import { throttle } from '@/framework/timing/throttle';
import type { SubscriberListVM } from './SubscriberListVM';
import './members.css';

/**
 * Sets the wait for the throttled check in `useLoadingNearEnd`, since scroll events come far more
 * often than an answer is needed.
 */
const SCROLL_CHECK_MS = 100;
/**
 * Counts what is still hidden below the visible part. With a `scrollHeight` of 2000 and a
 * `clientHeight` of 600, a `scrollTop` of 1200 leaves 200 and loads, while 1199 leaves 201 and
 * does not.
 */
const NEAR_END_PX = 200;

export function MemberSearchField({
  list,
  placeholder = 'base.subscribers.searchPlaceholder',
}: {
  list: SubscriberListVM;
  placeholder?: TextKey;
}) {
  const { t } = useI18n();
  return (
    <Search
      autoFocus
      className="vz-members__search"
      placeholder={t(placeholder)}
      value={list.typed}
      onChange={list.type}
    />
  );
}

/** Answers the scroll handler. */
export function useLoadingNearEnd(list: SubscriberListVM): (event: UIEvent<HTMLElement>) => void {
  // Kept for as long as the list is the same. A throttle made anew on each render would forget
  // when it last ran.
  const check = useMemo(
    () =>
      throttle(({ scrollHeight, scrollTop, clientHeight }: HTMLElement) => {
        if (scrollHeight - scrollTop - clientHeight <= NEAR_END_PX) list.loadMoreSubscribersIfNeed();
      }, SCROLL_CHECK_MS),
    [list],
  );
  // Hands `cancel` to React as the cleanup, so it runs on unmount and when another list brings
  // another check.
  useEffect(() => check.cancel, [check]);
  // The element is taken out of the event at once, because React resets `currentTarget` when the
  // handler is done and a throttled check may run later.
  return (event) => check(event.currentTarget);
}

export function MembersFailure({ list }: { list: SubscriberListVM }) {
  const { t } = useI18n();
  const retry = (
    <VZButton size="sm" onClick={list.loadMoreSubscribersIfNeed}>
      {t('base.subscribers.removalRetry')}
    </VZButton>
  );
  return (
    <Notice tone="error" className="vz-members__failure" action={retry}>
      {t('base.subscribers.removalLoadFailed')}
    </Notice>
  );
}
