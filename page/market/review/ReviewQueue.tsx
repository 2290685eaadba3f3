/*
 * Draws the review queue from a `ReviewQueueVM`: two tabs, the rows of the open one, and at most
 * one dialog. `ReviewQueue` holds the view model and passes it down, so `LoadFailure` and
 * `Dialogs` read the same state and call back into it. A click in a row either acts at once or
 * opens a dialog, and the view model's next notification brings the result back into view.
 */
import { CircleCheck, Clock } from 'lucide-react';
import { Badge } from '@/framework/controls/Badge';
import { EmptyState } from '@/framework/controls/EmptyState';
import { EndSentinel } from '@/framework/controls/EndSentinel';
import { Notice } from '@/framework/controls/Notice';
import { Skeleton } from '@/framework/controls/Skeleton';
import { Spinner } from '@/framework/controls/Spinner';
import { Tabs } from '@/framework/controls/Tabs';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useMinute } from '@/framework/timing/useMinute';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { MineTable, type MineTableRow } from '../parts/MineTable';
import { PluginIcon } from '../parts/PluginIcon';
import type { ReviewRequest } from '../records/reviews';
import { reviewStatusLabel, reviewStatusTone, rowTypeOf } from '../records/vocabulary';
import { formatFullDateTime, formatRelativeTime } from '../rules/formats';
import { ReasonModal } from './ReasonModal';
import { ReviewDetailDrawer } from './ReviewDetailDrawer';
import { ReviewQueueVM } from './ReviewQueueVM';
import './review.css';

/** Where the space's reviewers decide what members may publish. */
export function ReviewQueue() {
  const { t } = useI18n();
  const vm = useViewModel(() => new ReviewQueueVM());
  useMinute();
  // `requests` is a getter that may merge and sort several lists on every read, so it is read once
  // per render.
  const { tab, requests, loadError, isLoading } = vm;
  // Without rows, the view shows the skeleton while a first page loads, the failure if a list has
  // failed, and the empty state only when neither holds. With rows, they stay in view through
  // loading and failure alike. The sentinel's `page` goes, for example, from 20 to true while more
  // is loading and then to 40. Even if nothing was added it passes through true and back to 20, so
  // it still changes.
  return (
    <div className="vz-review-queue">
      {vm.error && <Notice tone="error">{vm.error}</Notice>}
      <Tabs
        ariaLabel={t('skillMarket.review.orgTab')}
        tabs={[
          {
            value: 'pending',
            label: t('skillMarket.review.queuePending'),
            badge: tab === 'handled' && <Badge count={vm.pendingCount} />,
          },
          { value: 'handled', label: t('skillMarket.review.queueHandled') },
        ]}
        value={tab}
        onSelect={vm.selectTab}
      />
      {loadError !== undefined && <LoadFailure vm={vm}>{loadError}</LoadFailure>}
      {requests.length === 0 && isLoading && <Skeleton label={t('skillMarket.common.loading')} face={32} />}
      {requests.length === 0 && !isLoading && loadError === undefined && (
        <EmptyState
          icon={tab === 'pending' ? <CircleCheck /> : <Clock />}
          title={t(tab === 'pending' ? 'skillMarket.review.emptySpacePending' : 'skillMarket.review.emptyHandled')}
        />
      )}
      {requests.length > 0 && (
        <MineTable ariaLabel={t('skillMarket.review.orgTab')} rows={requests.map((request) => toRow(request, vm))} />
      )}
      {/* No list is asked for more while another one is on its way, so the end has to be reached again afterwards. */}
      <EndSentinel page={isLoading || vm.isLoadingMore || requests.length} onReach={vm.loadMore} />
      {vm.isLoadingMore && (
        <p className="vz-market-page__more" role="status">
          <Spinner size="sm" />
          {t('skillMarket.list.loadMore')}
        </p>
      )}
      <Dialogs vm={vm} />
    </div>
  );

  // Turns a request into a table row. The previous version is given only for an upgrade, and an
  // empty changelog becomes undefined. `busy` is set on all rows while an action runs, not just on
  // the one concerned, because the view model takes one action at a time.
  function toRow(request: ReviewRequest, queue: ReviewQueueVM): MineTableRow {
    const { id, status, pluginName: name, kind, currentVersion, submittedAt } = request;
    return {
      id,
      type: rowTypeOf(request.pluginType),
      trackItemType: request.pluginType,
      icon: <PluginIcon icon={request.pluginIconUrl} name={name} size={32} />,
      name,
      description: request.changelog || undefined,
      version: request.version,
      versionFrom: kind === 'upgrade' ? currentVersion : undefined,
      visibility: 'space',
      statusLabel: reviewStatusLabel(status),
      statusTone: reviewStatusTone(status),
      rejectReason: request.reason,
      busy: queue.busyId !== undefined,
      meta: (
        <span title={formatFullDateTime(submittedAt)}>
          {`${request.applicantName} · ${formatRelativeTime(submittedAt)}`}
        </span>
      ),
      onOpen: () => queue.open('detail', request),
      actions: {
        ...(status === 'pending' && {
          // Approving needs no reason and is sent straight away. Rejecting and delisting open a
          // dialog first, as both must carry one. Where a condition is false, the spread adds
          // nothing, so a rejected request ends up with no actions at all.
          approve: () => queue.approve(request),
          reject: () => queue.open('reject', request),
        }),
        ...(status === 'approved' &&
          request.pluginListingState === 'published' && { delist: () => queue.open('delist', request) }),
      },
    };
  }
}

/**
 * With no rows the failure takes the place of the list; with rows it is a notice above them, so
 * that one failed list doesn't hide what the others have brought. Both offer the same `retry`.
 */
function LoadFailure({ vm, children }: { vm: ReviewQueueVM; children: string }) {
  const { t } = useI18n();
  const isEmpty = vm.requests.length === 0;
  const retry = (
    <VZButton size={isEmpty ? 'md' : 'sm'} onClick={vm.retry}>
      {t('skillMarket.list.retry')}
    </VZButton>
  );
  if (isEmpty) {
    return <EmptyState error title={t('skillMarket.common.loadFailed')} description={children} action={retry} />;
  }
  return (
    <Notice tone="error" action={retry}>
      {children}
    </Notice>
  );
}

function Dialogs({ vm }: { vm: ReviewQueueVM }) {
  const { dialog } = vm;
  if (!dialog) return null;
  // At most one dialog exists, since the view model keeps a single `dialog` with its request.
  const { kind, request } = dialog;
  if (kind === 'detail') {
    // The drawer gets only the id and fetches the request itself. A decision taken there doesn't
    // pass through the queue's own actions, so the lists have to be refreshed from here.
    return <ReviewDetailDrawer reviewId={request.id} onDecided={() => void vm.refresh()} onClose={vm.closeDialog} />;
  }
  // Only 'reject' and 'delist' are left at this point, and `vm[kind]` calls the method of that
  // very name. The values of `kind` and the method names must therefore stay alike. The promise
  // brings the text of a failure, or undefined.
  return (
    <ReasonModal
      deed={kind}
      pluginName={request.pluginName}
      onConfirm={(reason) => vm[kind](request, reason)}
      onClose={vm.closeDialog}
    />
  );
}
