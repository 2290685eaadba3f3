/*
 * Holds the schedules of the current space and carries out the changes to them. Loads go through
 * `load`, and toggling, removing and saving go through `#change`, which lets one run at a time and
 * reports how it ended. Each new state passes through `#update`, which notifies the listener. When
 * the space changes, the list is emptied and loaded again.
 */
import { subscribeBus } from '@/framework/app/bus';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { type TextKey, t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { failureText } from '../detail/model/failures';
import { deleteSchedule, listSchedules, toggleSchedule, updateSchedule } from '../service/calls/schedules';
import type { ScheduleFields, ScheduleItem } from '../service/records';
import type { ScheduleConfig } from '../service/scheduleRules';

/** The user's schedules in the current space. One change at a time, and none while the list loads. */
export class ScheduleListVM extends ProviderListener {
  schedules: readonly ScheduleItem[] = [];
  /**
   * True from the start, so that the page doesn't show an empty list before the first load.
   */
  isLoading = true;
  isBusy = false;
  error?: string;
  /** Its form is open. */
  editing?: ScheduleItem;

  readonly #loads = new LatestAnswer();
  /**
   * Holds back the success toast once the page is gone. Failures are reported even then.
   */
  #isOpen = false;
  #stop?: () => void;

  override didMount(): void {
    this.#isOpen = true;
    this.#stop = subscribeBus('summary-space-changed', () => {
      // The list and the open form belong to the space that was left, so they go before the new
      // load begins.
      this.#update({ schedules: [], editing: undefined });
      void this.load();
    });
    void this.load();
  }

  override didUnMount(): void {
    this.#isOpen = false;
    this.#stop?.();
    this.#loads.drop();
  }

  override renew(): void {
    void this.load();
  }

  readonly load = (): Promise<void> => {
    this.#update({ isLoading: true, error: undefined });
    return this.#loads.run(
      listSchedules,
      (schedules) => this.#update({ schedules, isLoading: false }),
      (failure) => this.#update({ isLoading: false, error: failureText(failure, 'summary.common.loadingFailed') }),
    );
  };

  readonly edit = (editing: ScheduleItem | undefined): void => this.#update({ editing });

  toggle({ schedule_id, is_active }: ScheduleItem): Promise<void> {
    return this.#change('summary.common.operationFailed', `toggle ${schedule_id}`, async () => {
      // The new state is the opposite of the item that was passed. The list is patched only after
      // the call succeeds, so a failure leaves it as it was.
      await toggleSchedule(schedule_id, !is_active);
      const toggled = (item: ScheduleItem) =>
        item.schedule_id === schedule_id ? { ...item, is_active: !is_active } : item;
      this.#update({ schedules: this.schedules.map(toggled) });
      return is_active ? 'summary.schedule.paused' : 'summary.schedule.resumed';
    });
  }

  remove({ schedule_id }: ScheduleItem): Promise<void> {
    return this.#change('summary.common.operationFailed', `remove ${schedule_id}`, async () => {
      await deleteSchedule(schedule_id);
      this.#update({ schedules: this.schedules.filter((item) => item.schedule_id !== schedule_id) });
      return 'summary.schedule.deleted';
    });
  }

  save(
    { schedule_id, participants = [], confirm_policy = 1 }: ScheduleItem,
    fields: ScheduleFields,
    rhythm: ScheduleConfig,
  ) {
    return this.#change('summary.common.updateFailed', String(schedule_id), async () => {
      // The policy is sent only for two or more participants, and is 1 if the schedule has none.
      const policy = participants.length > 1 ? { confirm_policy } : {};
      await updateSchedule(schedule_id, { ...fields, ...policy }, rhythm);
      // Reached only after a successful update, so a failed one leaves the form open.
      this.#update({ editing: undefined });
      await this.load();
      return 'summary.schedule.updateSuccess';
    });
  }

  /** The change answers what to say when it is done. */
  async #change(failed: TextKey, about: string, change: () => Promise<TextKey>): Promise<void> {
    // A second change is dropped, not queued. Nothing is awaited between this check and setting
    // the flag, so two quick presses can't both get through.
    if (this.isBusy) return;
    this.#update({ isBusy: true });
    const complain = beginDeed(failed, about);
    try {
      const done = await change();
      if (this.#isOpen) toast.success(t(done));
    } catch (failure) {
      complain(failure);
    }
    // Runs after a failure as well, since the catch above doesn't rethrow; otherwise the page
    // would stay locked.
    this.#update({ isBusy: false });
  }

  #update(change: Partial<Pick<ScheduleListVM, 'schedules' | 'isLoading' | 'isBusy' | 'error' | 'editing'>>): void {
    Object.assign(this, change);
    this.notifyListener();
  }
}
