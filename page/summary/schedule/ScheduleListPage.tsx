/*
 * Lists the user's schedules as cards and opens a dialog to edit one of them. The view model holds
 * the list, the flags and the schedule being edited; cards and dialog get it as a prop and call it
 * directly. Loading, error and emptiness are told apart here from its fields. A card's buttons are
 * disabled while a change or a load runs, and the dialog is there as long as `vm.editing` is set.
 */
import { ArrowLeft, CalendarClock, Pause, Pencil, Play, Trash2 } from 'lucide-react';
import { ZERuv } from '@/framework/app/ZERuv';
import { ConfirmPopover } from '@/framework/controls/ConfirmPopover';
import { EmptyState } from '@/framework/controls/EmptyState';
import { IconButton } from '@/framework/controls/IconButton';
import { MenuColumn } from '@/framework/controls/MenuColumn';
import { Notice } from '@/framework/controls/Notice';
import { Skeleton } from '@/framework/controls/Skeleton';
import { Tag } from '@/framework/controls/Tag';
import { VZButton } from '@/framework/controls/VZButton';
import { VZModal } from '@/framework/controls/VZModal';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { knownSourceName } from '../selectors/knownNames';
import { getModeLabel, getTimeRangeTypeLabel } from '../service/labels';
import type { ScheduleItem } from '../service/records';
import { describeSchedule, scheduleItemToConfig } from '../service/scheduleRules';
import { ScheduleForm } from './ScheduleForm';
import { ScheduleListVM } from './ScheduleListVM';
import './ScheduleListPage.css';

/** All schedules of the user. New ones are made on the page of the summary that they repeat. */
export function ScheduleListPage() {
  const { t } = useI18n();
  const vm = useViewModel(() => new ScheduleListVM());
  // A failed load keeps the schedules that were there, so the error may stand above a filled list.
  // The skeleton and the empty state both need an empty list, and the empty state also needs a
  // load that has ended without an error. Thus a failure isn't shown as having no schedules.
  const { schedules, isLoading, error } = vm;
  const back = <IconButton icon={<ArrowLeft />} label={t('summary.chatSummary.back')} onClick={goBack} />;
  return (
    <MenuColumn icon={back} title={t('summary.schedule.pageTitle')}>
      <div className="vz-schedules">
        <Notice>{t('summary.generation.scheduleDetailOnly')}</Notice>
        {error !== undefined && (
          <Notice
            tone="error"
            action={
              <VZButton size="sm" onClick={() => void vm.load()}>
                {t('summary.common.retry')}
              </VZButton>
            }
          >
            {error}
          </Notice>
        )}
        {schedules.length === 0 && isLoading && <Skeleton label={t('summary.common.loading')} face={0} />}
        {schedules.length === 0 && !isLoading && error === undefined && (
          <EmptyState icon={<CalendarClock />} title={t('summary.schedule.empty')} />
        )}
        {schedules.map((schedule) => (
          <ScheduleCard key={schedule.schedule_id} schedule={schedule} vm={vm} />
        ))}
      </div>
      {vm.editing && <EditDialog schedule={vm.editing} vm={vm} />}
    </MenuColumn>
  );
}

/**
 * Takes the left pane back to its root first and then sets the address to match.
 */
function goBack(): void {
  ZERuv.routeLeft.popToRoot();
  // Only its own address leads to this page, and a reload would lead to it again.
  ZERuv.route.syncPath('/summary', 'replace');
}

/**
 * Shared by the card and the edit dialog, which both work on one schedule through the same view
 * model.
 */
interface ScheduleProps {
  schedule: ScheduleItem;
  vm: ScheduleListVM;
}

function ScheduleCard({ schedule, vm }: ScheduleProps) {
  const { t } = useI18n();
  const { schedule_id: id, title, is_active, sources = [] } = schedule;
  // The view model itself turns down a change only while another one runs. Keeping changes out of
  // a running load, whose answer replaces the whole list, is up to these disabled buttons.
  const disabled = vm.isBusy || vm.isLoading;
  // With `||` an empty title gets the fallback too, not only a missing one. The id in it keeps
  // untitled schedules apart.
  const name = title || t('summary.schedule.fallbackTitle', { values: { id } });
  // Names what a press will do, not the present state: an active schedule offers Pause, while its
  // tag says that it is enabled.
  const toggle = is_active
    ? { icon: <Pause />, label: t('summary.schedule.pause') }
    : { icon: <Play />, label: t('summary.schedule.resume') };
  return (
    <article className="vz-schedule-card" aria-label={name}>
      <header>
        <h2>{name}</h2>
        <Tag tone={is_active ? 'success' : undefined}>
          {t(is_active ? 'summary.schedule.enabled' : 'summary.schedule.paused')}
        </Tag>
      </header>
      <p>
        <Tag>{getModeLabel(schedule.summary_mode)}</Tag> {describeSchedule(schedule)}
        {' · '}
        {getTimeRangeTypeLabel(schedule.time_range_type)}
      </p>
      <p>
        {t('summary.source.label')}
        {sources.map(knownSourceName).join('、') || '-'}
      </p>
      <footer>
        <IconButton
          size="sm"
          icon={<Pencil />}
          label={t('summary.schedule.editModalTitle')}
          disabled={disabled}
          onClick={() => vm.edit(schedule)}
        />
        <IconButton size="sm" {...toggle} disabled={disabled} onClick={() => void vm.toggle(schedule)} />
        <ConfirmPopover
          danger
          title={t('summary.schedule.deleteTitle')}
          content={t('summary.schedule.deleteContent')}
          okText={t('summary.common.delete')}
          onConfirm={() => void vm.remove(schedule)}
        >
          {(trigger) => (
            <IconButton
              size="sm"
              danger
              icon={<Trash2 />}
              label={t('summary.common.delete')}
              disabled={disabled}
              {...trigger}
            />
          )}
        </ConfirmPopover>
      </footer>
    </article>
  );
}

/**
 * The warning about an older rule is read from the stored schedule and not from the form, so it
 * stays in place while the rhythm is being edited. While the view model is busy, the modal gets no
 * cancel handler, which keeps the form there until the save has ended. If the save fails, the
 * input is still in it.
 */
function EditDialog({ schedule, vm }: ScheduleProps) {
  const { t } = useI18n();
  // Clearing `editing` is what unmounts the dialog, and the form's state goes with it.
  const close = () => vm.edit(undefined);
  return (
    <VZModal
      visible
      title={t('summary.schedule.editModalTitle')}
      width={560}
      options={{ maskClosable: false }}
      onCancel={vm.isBusy ? undefined : close}
    >
      {scheduleItemToConfig(schedule).legacyCron && (
        <Notice tone="warning" className="vz-schedules__legacy">
          {t('summary.schedule.config.legacyCronWarning')}
        </Notice>
      )}
      <ScheduleForm
        schedule={schedule}
        saving={vm.isBusy}
        onSubmit={(fields, rhythm) => void vm.save(schedule, fields, rhythm)}
        onCancel={close}
      />
    </VZModal>
  );
}
