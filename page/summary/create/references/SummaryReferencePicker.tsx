/*
 * Lets the user search the finished summaries and pick one. The view model does the searching: the
 * field passes it each keystroke, and the part below the field draws whatever state it is in,
 * whether waiting, failed, empty or a list. A click on a row goes straight to the caller, which
 * then has to hide the dialog, as nothing here closes it.
 */
import { BookOpen, SearchX } from 'lucide-react';
import { Zoz } from '@/framework/analytics/zoz';
import { CutText } from '@/framework/controls/CutText';
import { EmptyState } from '@/framework/controls/EmptyState';
import { LongList } from '@/framework/controls/LongList';
import { Search } from '@/framework/controls/Search';
import { Skeleton } from '@/framework/controls/Skeleton';
import { useRowFocus } from '@/framework/controls/useRowFocus';
import { VZButton } from '@/framework/controls/VZButton';
import { VZModal } from '@/framework/controls/VZModal';
import { useI18n } from '@/framework/text/I18nProvider';
import { useLasting } from '@/framework/viewModel/useLasting';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { getSummaryTypeKind, getSummaryTypeLabel } from '../../service/labels';
import type { SummaryTask } from '../../service/records';
import { parseBackendTime } from '../../service/times';
import { ReferenceSearch } from './ReferenceSearch';
import './references.css';

const ROW_HEIGHT = 56;

interface SummaryReferencePickerProps {
  /** The caller owns it, and hides the dialog after each of the calls below. */
  visible: boolean;
  /**
   * The row of this task is marked with `aria-current`. The other rows leave the attribute out.
   */
  selectedTaskId?: number;
  onSelect(task: SummaryTask): void;
  onCancel(): void;
}

/** Chooses an earlier summary that a new one builds upon. Each opening starts anew. */
export function SummaryReferencePicker(props: SummaryReferencePickerProps) {
  // Hiding unmounts the inner component, and the keyword, the pending debounce and any answer on
  // its way go with it. That is why the view model is created there and not here.
  return props.visible ? <Picker {...props} /> : null;
}

function Picker({ selectedTaskId, onSelect, onCancel }: SummaryReferencePickerProps) {
  const { t } = useI18n();
  const vm = useViewModel(() => new ReferenceSearch());
  return (
    <VZModal
      visible
      className="vz-reference-picker"
      width={520}
      title={t('summary.chatReference.pickerTitle')}
      onCancel={onCancel}
    >
      <Search
        autoFocus
        placeholder={t('summary.chatReference.searchPlaceholder')}
        value={vm.keyword}
        onChange={vm.search}
      />
      <Tasks vm={vm} selectedTaskId={selectedTaskId} onSelect={onSelect} />
    </VZModal>
  );
}

/**
 * The two props are picked from the picker's own, so their types can't drift apart.
 */
interface TasksProps extends Pick<SummaryReferencePickerProps, 'selectedTaskId' | 'onSelect'> {
  vm: ReferenceSearch;
}

function Tasks({ vm, selectedTaskId, onSelect }: TasksProps) {
  const { t } = useI18n();
  const { status, tasks } = vm;
  // Both hooks stand above the early returns, because React needs the same hooks in the same order
  // at each render.
  const { handlers, tabIndexOf } = useRowFocus(tasks.length);
  const isSlow = useLasting(status === 'loading');

  // With no tasks in view the skeleton comes at once. Otherwise the old list stays until the load
  // has lasted a while, so that quick answers don't make the dialog flicker as the user types.
  if (status === 'loading' && (isSlow || tasks.length === 0))
    return <Skeleton label={t('summary.common.loading')} face={0} />;
  if (status === 'failed') {
    // A retry skips the debounce and searches for what the field holds now. The failure has
    // emptied the list, so the skeleton shows straight away.
    const retry = <VZButton onClick={vm.load}>{t('summary.common.retry')}</VZButton>;
    return <EmptyState error title={`${t('summary.common.loadingFailed')}: ${vm.error}`} action={retry} />;
  }
  // Loading and failure are dealt with above, so the search has succeeded and found nothing to
  // quote.
  if (tasks.length === 0) {
    return (
      <div role="status">
        <EmptyState icon={vm.keyword ? <SearchX /> : <BookOpen />} title={t('summary.chatReference.empty')} />
      </div>
    );
  }
  // The key is the keyword of the tasks in view, not the text in the field. Typing therefore
  // leaves the list alone, and the results for other words get a new one that doesn't inherit its
  // scroll position.
  return (
    <LongList
      key={vm.listedKeyword}
      items={tasks}
      keyOf={({ task_id }) => String(task_id)}
      rowHeight={ROW_HEIGHT}
      {...handlers}
    >
      {(task, index) => (
        <button
          type="button"
          className="vz-reference-picker__task"
          aria-current={task.task_id === selectedTaskId || undefined}
          tabIndex={tabIndexOf(index)}
          onClick={() => {
            // Sent at each click, also for the row that is already selected.
            Zoz.shared.track('smart_summary_agent_reference_added', { referenced_summary_id: task.task_id });
            onSelect(task);
          }}
        >
          <CutText>{task.title || t('summary.common.untitled')}</CutText>
          <Facts task={task} />
        </button>
      )}
    </LongList>
  );
}

function Facts({ task }: { task: SummaryTask }) {
  const { t, format } = useI18n();
  const completedAt = parseBackendTime(task.completed_at);
  // A task without a usable completion time shows the text for work in progress in the place of
  // the date.
  const time = completedAt ? format.date(completedAt) : t('summary.common.inProgress');
  return <small>{[getSummaryTypeLabel(getSummaryTypeKind(task)), task.task_no, time].join(' · ')}</small>;
}
