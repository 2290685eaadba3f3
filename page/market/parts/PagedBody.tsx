import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { EmptyState } from '@/framework/controls/EmptyState';
import { EndSentinel } from '@/framework/controls/EndSentinel';
import { Spinner } from '@/framework/controls/Spinner';
import { VZButton } from '@/framework/controls/VZButton';
import type { PagedListState } from '@/framework/requests/pagedList';
import { useI18n } from '@/framework/text/I18nProvider';
import { useLasting } from '@/framework/viewModel/useLasting';
import { failureText } from '../client/marketFailure';

interface PagedBodyProps {
  list: PagedListState<unknown>;
  /** What is listed was found by earlier filters, so it makes way for a wait or a failure. */
  isOutdated: boolean;
  /** Stand in the list's place. */
  skeleton: ReactNode;
  empty: ReactNode;
  /** Over the reason when the list couldn't be loaded. */
  failedTitle?: string;
  /** Under the list, once it is there. */
  status?: string;
  onReachEnd(): void;
  onRetry(): void;
  children: ReactNode;
}

/** A market's list, or what stands in its place; and its end, which asks for the next page. */
export function PagedBody({ list, isOutdated, skeleton, empty, status, ...props }: PagedBodyProps) {
  const { t } = useI18n();
  const { items, step, error } = list;
  const isLoading =
    step === 'first' && (list.status === 'loading' || (list.status === 'idle' && list.total === undefined));
  const isSlow = useLasting(isLoading);
  const top = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (!isOutdated) return;
    // The list that comes now is another one, and is looked at from its beginning.
    return () => top.current?.parentElement?.scrollTo(0, 0);
  }, [isOutdated]);
  const hasList = items.length > 0 && !(isOutdated && (isSlow || list.status === 'failed'));

  const retry = <VZButton onClick={props.onRetry}>{t('mcp.list.retry')}</VZButton>;
  const isLoadingMore = list.status === 'loading' && step === 'more';
  const failure = list.status === 'failed' && failureText(error, t('mcp.list.error.unknown'));
  if (!hasList && failure) {
    return (
      <EmptyState error title={props.failedTitle ?? t('mcp.common.loadFailed')} description={failure} action={retry} />
    );
  }
  if (!hasList && isLoading) return skeleton;
  return (
    <>
      <div ref={top} aria-hidden />
      {hasList ? props.children : empty}
      <EndSentinel page={items} onReach={props.onReachEnd} />
      {failure && (
        <div className="vz-market-page__more" role="alert">
          <span>{failure}</span>
          {retry}
        </div>
      )}
      {!failure && (status || isLoadingMore) && (
        <p className="vz-market-page__more" role="status">
          {isLoadingMore && <Spinner size="sm" />}
          {status ?? t('mcp.expert.loading')}
        </p>
      )}
    </>
  );
}
