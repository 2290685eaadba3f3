// What stands in the place of a search's results, or below them.
import { Search, SearchX } from 'lucide-react';
import { EmptyState } from '@/framework/controls/EmptyState';
import { Skeleton } from '@/framework/controls/Skeleton';
import { Spinner } from '@/framework/controls/Spinner';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import './results.css';

export function SearchLoading({ label }: { label?: string }) {
  const { t } = useI18n();
  return <Skeleton className="vz-search-loading" face={24} label={label ?? t('base.channelSearch.loading')} />;
}

export function SearchFailure({ text, onRetry }: { text?: string; onRetry?(): void }) {
  const { t } = useI18n();
  return (
    <EmptyState
      error
      className="vz-search-state"
      title={text ?? t('base.channelSearch.searchFailed')}
      action={onRetry && <RetrySearch onRetry={onRetry} />}
    />
  );
}

export function RetrySearch({ size, onRetry }: { size?: 'sm'; onRetry(): void }) {
  const { t } = useI18n();
  return (
    <VZButton
      size={size}
      onClick={({ currentTarget }) => {
        // The button goes with the failure, so the keyword's field takes the focus.
        currentTarget.closest('search')?.querySelector('input')?.focus();
        onRetry();
      }}
    >
      {t('base.conversation.retry')}
    </VZButton>
  );
}

interface SearchEmptyProps {
  queryStarted: boolean;
  emptyHint?: string;
  noResultsHint?: string;
}

export function SearchEmpty({ queryStarted, emptyHint, noResultsHint }: SearchEmptyProps) {
  const { t } = useI18n();
  const hint = queryStarted
    ? (noResultsHint ?? t('base.channelSearch.noResults'))
    : (emptyHint ?? t('base.channelSearch.emptyHint'));
  return (
    <div className="vz-search-state" role="status">
      <EmptyState icon={queryStarted ? <SearchX /> : <Search />} title={hint} />
    </div>
  );
}

interface ListFooterProps {
  /** What to say while a further page loads; nothing while none does. */
  loading?: string | false;
  /** What to say after a page has failed. */
  failure?: string | false;
  /** The button, where the list doesn't go on by itself. */
  more?: { label: string; onClick(): void } | false;
}

export function ListFooter({ loading, failure, more }: ListFooterProps) {
  if (loading) {
    return (
      <div className="vz-search-footer" role="status">
        <Spinner size="sm" />
        {loading}
      </div>
    );
  }
  if (!failure && !more) return null;
  return (
    <div className="vz-search-footer">
      {failure && <span role="alert">{failure}</span>}
      {more && (
        <VZButton
          size="sm"
          onClick={({ currentTarget }) => {
            // The button goes while the page loads, and the focus must not.
            currentTarget.closest<HTMLElement>('.vz-search-list')?.focus({ preventScroll: true });
            more.onClick();
          }}
        >
          {more.label}
        </VZButton>
      )}
    </div>
  );
}
