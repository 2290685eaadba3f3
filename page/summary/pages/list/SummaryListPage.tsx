/*
 * Draws the summary list as a menu column, with search, a status filter, cards that load further
 * pages, and a way to create a summary. SummaryListPage makes one SummaryListVM and lets
 * SummaryWorkbenchEntry choose the creation form; ListColumn then decides from the view model's
 * state whether rows, a skeleton, a failure or an empty state is shown. The parts keep no copy of
 * the list: they read the view model and call its methods, which update it and notify.
 */
import { FileText, Plus, SearchX, X } from 'lucide-react';
import { EmptyState } from '@/framework/controls/EmptyState';
import { IconButton } from '@/framework/controls/IconButton';
import { LongList } from '@/framework/controls/LongList';
import { MenuItem } from '@/framework/controls/Menu';
import { MenuButton } from '@/framework/controls/MenuButton';
import { MenuColumn } from '@/framework/controls/MenuColumn';
import { Notice } from '@/framework/controls/Notice';
import { Search } from '@/framework/controls/Search';
import { Select } from '@/framework/controls/Select';
import { Skeleton } from '@/framework/controls/Skeleton';
import { Spinner } from '@/framework/controls/Spinner';
import { useRowFocus } from '@/framework/controls/useRowFocus';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useMinute } from '@/framework/timing/useMinute';
import { useLasting } from '@/framework/viewModel/useLasting';
import { useLatest } from '@/framework/viewModel/useLatest';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { getStatusLabel } from '../../service/labels';
import { type SummaryTask, TaskStatus } from '../../service/records';
import { SummaryWorkbenchEntry } from '../../workbench/SummaryWorkbenchEntry';
import { useCurrentSummarySpaceId } from '../../workbench/useCurrentSummarySpaceId';
import { SummaryCard } from './SummaryCard';
import { type SummaryListHost, SummaryListVM } from './SummaryListVM';
import './SummaryListPage.css';

/** Waiting for participants is not among them: such tasks show without a filter only. */
const FILTERS = [
  TaskStatus.PENDING,
  TaskStatus.PROCESSING,
  TaskStatus.COMPLETED,
  TaskStatus.FAILED,
  TaskStatus.CANCELLED,
];
const CARD_HEIGHT = 104;

interface SummaryListPageProps extends SummaryListHost {
  onClose?(): void;
}

/** Which ways to a new summary the space has. */
type CreationForm = 'pending' | 'unified' | 'legacy';

export function SummaryListPage(props: SummaryListPageProps) {
  // The view model gets a function instead of the props. It calls it anew whenever it needs a
  // callback, so it uses the latest one, but it reads channelId in its constructor only.
  const host = useLatest<SummaryListHost>(props);
  const vm = useViewModel(() => new SummaryListVM(host));
  const spaceId = useCurrentSummarySpaceId();
  // The three forms share this vm, so rows, keyword and filter do not depend on which form is
  // drawn.
  const draw = (form: CreationForm) => <ListColumn {...props} vm={vm} form={form} />;
  return (
    <SummaryWorkbenchEntry
      spaceId={spaceId}
      renews
      renderNew={() => draw('unified')}
      renderLegacy={() => draw('legacy')}
      renderPending={() => draw('pending')}
    />
  );
}

interface FormProps {
  vm: SummaryListVM;
  form: CreationForm;
}

function ListColumn({ vm, form, channelId, onClose }: FormProps & SummaryListPageProps) {
  const { t } = useI18n();
  const { items, total, error, isOutdated } = vm;
  const isSlow = useLasting(isOutdated && vm.isLoading);
  // After a change of filter the old rows stay until the wait counts as slow or the load fails.
  // With 20 rows listed and another status chosen, isOutdated is true at once, yet the rows go
  // only when isSlow or error is set. Rows that still match the query survive a failure.
  const hasList = items.length > 0 && !(isOutdated && (isSlow || error !== undefined));
  const title = t(channelId ? 'summary.chatSummary.panelTitle' : 'summary.list.title');
  const actions = (
    <>
      <CreateButton vm={vm} form={form} />
      {onClose && (
        <IconButton icon={<X />} label={t('base.common.close')} tooltip={false} keepFocus onClick={onClose} />
      )}
    </>
  );
  // Cards is keyed by the query that found its rows. Results of another query mount it afresh,
  // while a reload or a further page of the same query keeps its state. An undefined total means
  // that no answer has come yet, so an empty list shows the skeleton then, and NoSummaries only
  // once the total is known.
  return (
    <MenuColumn title={title} trailing={actions}>
      <Toolbar vm={vm} />
      {error !== undefined && (
        <LoadFailure vm={vm} hasList={hasList}>
          {error}
        </LoadFailure>
      )}
      {hasList && <Cards key={vm.foundFor} vm={vm} />}
      {(total === undefined || isSlow) && error === undefined && (
        <Skeleton label={t('summary.common.loading')} face={0} />
      )}
      {items.length === 0 && total !== undefined && error === undefined && (
        <NoSummaries vm={vm} form={form} isForChat={channelId !== undefined} />
      )}
    </MenuColumn>
  );
}

function LoadFailure({ vm, hasList, children }: { vm: SummaryListVM; hasList: boolean; children: string }) {
  const { t } = useI18n();
  const advice = t('summary.list.networkError');
  // This load is not a quiet one: it clears the error at the start and reports a new failure.
  const retry = (
    <VZButton size={hasList ? 'sm' : 'md'} onClick={() => void vm.load()}>
      {t('summary.common.retry')}
    </VZButton>
  );
  // With no rows to show, the failure fills their place; otherwise it is a notice above them.
  if (!hasList) return <EmptyState error title={children} description={advice} action={retry} />;
  return (
    <Notice tone="warning" className="vz-summary-list__notice" action={retry}>
      <b>{children}</b>
      <br />
      {advice}
    </Notice>
  );
}

function CreateButton({ vm, form }: FormProps) {
  const { t } = useI18n();
  const button = { icon: <Plus />, label: t('summary.list.createTooltip') };
  // The pending form already shows the single button, disabled, so nothing can be created before
  // the form is known. Only the legacy form offers the two modes in a menu.
  if (form !== 'legacy') {
    return <IconButton {...button} disabled={form === 'pending'} onClick={() => vm.create('unified')} />;
  }
  return (
    <MenuButton {...button}>
      <MenuItem onClick={() => vm.create('normal')}>{t('summary.create.start')}</MenuItem>
      <MenuItem onClick={() => vm.create('agent')}>{t('summary.create.agentStart')}</MenuItem>
    </MenuButton>
  );
}

function Toolbar({ vm }: { vm: SummaryListVM }) {
  const { t } = useI18n();
  const all = t('summary.list.allStatus');
  // The select works with strings, so each status is turned into one here and looked up in FILTERS
  // again on change. The empty value of the first option matches none of them, so find returns
  // undefined, which the view model takes as no filter.
  const options = FILTERS.map((status) => ({ value: String(status), label: getStatusLabel(status) }));
  return (
    <div className="vz-summary-list__toolbar">
      <Search
        placeholder={t('summary.list.searchPlaceholder')}
        value={vm.keyword}
        onChange={(keyword) => vm.search(keyword)}
      />
      <Select
        aria-label={all}
        options={[{ value: '', label: all }, ...options]}
        value={String(vm.status ?? '')}
        onChange={(value) => vm.filter(FILTERS.find((status) => String(status) === value))}
      />
    </div>
  );
}

/**
 * The methods vm.open and vm.retryMore are handed on bare. That works because they are arrow
 * functions in fields and keep their this; as ordinary methods they would lose it.
 */
function Cards({ vm }: { vm: SummaryListVM }) {
  const { t } = useI18n();
  const { items, isLoadingMore, hasFailedMore, hasMore, pageSize, activeTaskId } = vm;
  const { handlers, tabIndexOf } = useRowFocus(items.length);
  useMinute();
  // Indexes start at 0, so with 20 rows this holds once row 19 is in range. It may hold many times
  // over, as loadMore itself returns early while a load runs or no more rows exist.
  const isNearEnd = (last: number) => last >= items.length - 1;
  // The retry button calls retryMore and not loadMore, because after a failure loadMore does
  // nothing for 3 seconds. The closing text appears only when more than one page is listed: with a
  // page size of 20, a complete list of 20 rows goes without it and one of 21 has it.
  return (
    <LongList<SummaryTask>
      className="vz-summary-list"
      items={items}
      rowHeight={CARD_HEIGHT}
      measure
      keyOf={({ task_id }) => String(task_id)}
      onRange={(_, last) => isNearEnd(last) && void vm.loadMore()}
      footer={
        <div className="vz-summary-list__end">
          {isLoadingMore && <Spinner label={t('summary.common.loading')} />}
          {hasFailedMore && (
            <>
              <span role="alert">{t('summary.common.loadingFailed')}</span>
              <VZButton size="sm" onClick={vm.retryMore}>
                {t('summary.common.retry')}
              </VZButton>
            </>
          )}
          {!hasMore && items.length > pageSize && t('summary.list.noMore')}
        </div>
      }
      {...handlers}
    >
      {(task, index) => (
        <SummaryCard
          task={task}
          active={task.task_id === activeTaskId}
          tabIndex={tabIndexOf(index)}
          onOpen={vm.open}
          onCommand={vm.commands.run}
        />
      )}
    </LongList>
  );
}

function NoSummaries({ vm, form, isForChat }: FormProps & { isForChat: boolean }) {
  const { t } = useI18n();
  // Finding nothing for a filter says nothing about the whole list, so this case comes first and
  // offers no creation. The flag is set along with an answer, not while the user types.
  if (vm.isFiltered) return <EmptyState icon={<SearchX />} title={t('base.channelSearch.noResults')} />;
  // Creating is disabled while the form is pending, so the mode 'unified' goes out only when that
  // form is settled. The legacy form starts in 'normal' from here; its agent mode is in the menu
  // of CreateButton.
  return (
    <EmptyState
      icon={!isForChat && <FileText />}
      title={t('summary.list.emptyTitle')}
      description={t(isForChat ? 'summary.chatSummary.emptyDescription' : 'summary.list.emptyDesc')}
      action={
        <VZButton
          variant="primary"
          disabled={form === 'pending'}
          onClick={() => vm.create(form === 'legacy' ? 'normal' : 'unified')}
        >
          {t(isForChat ? 'summary.chatSummary.createNew' : 'summary.list.createFirst')}
        </VZButton>
      }
    />
  );
}
