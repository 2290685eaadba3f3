import { Zoz } from '@/framework/analytics/zoz';
import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { countActs } from '@/framework/controls/usePage';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { tellOutdated } from '@/framework/rest/outdated';
import { i18n, t } from '@/framework/text/i18n';
import { titleContextStore } from '@/framework/title/titleContextStore';
import { listenToSummaryEvent, sendSummaryEvent } from '../../events';
import { putSummaryHome } from '../../pages/rightPane';
import { getMembers } from '../../service/calls/members';
import { listSummaryVersions } from '../../service/calls/results';
import { getSchedule } from '../../service/calls/schedules';
import { batchStatus, getSummaryDetail } from '../../service/calls/tasks';
import { isTerminalStatus } from '../../service/labels';
import type { SummaryMessagingPort } from '../../service/messaging';
import { consumeSummaryDetailAction, type SummaryDetailAction } from '../../service/pendingActions';
import {
  SummaryMode,
  type SummaryTask,
  type SummaryTaskId,
  type SummaryTaskReference,
  TaskStatus,
} from '../../service/records';
import type { SummaryStreamScope } from '../../service/streams';
import { DetailStore } from './DetailStore';
import { isMultiCollab, taskHeading } from './detailRules';
import { failureText, isGone, isRefusal } from './failures';
import { PersonalReport } from './PersonalReport';
import { RunFollower } from './RunFollower';
import { markRead } from './readMarks';
import { NO_PROGRESS } from './state';
import { VersionLoader } from './VersionLoader';

const TITLE_KEY = 'summary';

const OUTCOMES: Partial<Record<TaskStatus, string>> = {
  [TaskStatus.COMPLETED]: 'completed',
  [TaskStatus.FAILED]: 'failed',
  [TaskStatus.CANCELLED]: 'cancelled',
};

export interface SummaryDetailProps {
  /** A standalone link gives the task's number instead of its id. */
  taskId?: SummaryTaskId;
  /** For the page that goes with the list: it names itself there and in the window's title. */
  emitSelection?: boolean;
  /** What follows when the user has left or deleted the task. Without it, the pane offers a new summary. */
  onAfterMutate?(): void;
  onViewConfirm?(taskId: number): void;
  onContinueRefine?(task: SummaryTaskReference): void;
  messaging?: SummaryMessagingPort;
}

/** One task, followed for as long as its page is open: by its streams, by polls, and by what the lists tell. */
export class SummaryDetailVM extends DetailStore {
  readonly messaging: SummaryMessagingPort;
  readonly #props: () => SummaryDetailProps;

  // Each has its own newest request, so that none can make another's answer disappear.
  readonly #record = new LatestAnswer();
  readonly #schedule = new LatestAnswer();
  readonly #members = new LatestAnswer();
  readonly #versions = new VersionLoader(this, 'versions', listSummaryVersions);
  readonly #report = new PersonalReport(this, {
    onLoadFailed: (failure) => {
      if (!this.state.personalResult) this.#tellOfGap(failure);
      this.#dropQueuedAction((action) => action !== 'schedule');
    },
    onFinished: () => this.#noticeFinishedReport(),
  });

  readonly #run = new RunFollower(this, {
    onStage: (stage) => this.#report.reachStage(stage),
    onEnd: () => void this.loadDetail(),
    onCheck: () => void this.#checkStatus(),
  });

  /** What the user has asked this page for, and what still lacks something that is being loaded. */
  queuedAction?: SummaryDetailAction;

  /** As the service last told it, whatever the page shows ahead of time. */
  #lastKnownStatus?: TaskStatus;
  #isCompletionTracked = false;
  #isSpeaking = false;

  constructor(props: () => SummaryDetailProps, messaging: SummaryMessagingPort) {
    super();
    this.#props = props;
    this.messaging = messaging;
  }

  get props(): SummaryDetailProps {
    return this.#props();
  }

  get taskId(): number | undefined {
    const { taskId } = this.props;
    return typeof taskId === 'number' ? taskId : this.state.detail?.task_id;
  }

  /** Calls back once the task's id is known, under which texts are kept. A standalone link first has to ask for it. */
  whenKnown(callback: (taskId: number) => void): void {
    let stop = () => {};
    const look = () => {
      const { taskId } = this;
      if (taskId === undefined) return;
      stop();
      callback(taskId);
    };
    if (this.taskId === undefined) stop = this.addListener(look);
    else look();
  }

  override didMount(): void {
    super.didMount();
    if (this.taskId !== undefined)
      this.queuedAction ??= consumeSummaryDetailAction(this.taskId, ZERuv.shared.currentSpaceId);
    const stops = [
      listenToSummaryEvent('summary-status-change', ({ taskIds }) => this.#hearOfChange(taskIds)),
      listenToSummaryEvent('summary-batch-heartbeat', ({ taskIds }) => this.#isMeant(taskIds) && this.#hearList()),
      listenToSummaryEvent('summary-list-unmount', () => this.#run.poll.loseList()),
      // What a list's card can do may have changed this task.
      subscribeBus('summary-list-refresh-requested', () => void this.loadDetail()),
      // Nothing else tells of a text that was changed or written anew elsewhere.
      subscribeBus('summary-attention-changed', this.#catchUp),
      subscribeBus('vz:app-foreground', this.#catchUp),
      i18n.subscribe(() => this.#publishTitle()),
    ];
    this.signal.addEventListener('abort', () => {
      for (const stop of stops) stop();
    });
    void this.loadDetail();
    this.#announce('summary-detail-active');
  }

  override didUnMount(): void {
    this.#announce('summary-detail-inactive');
    titleContextStore.clear(TITLE_KEY, this);
    for (const answers of [this.#record, this.#schedule, this.#members]) answers.drop();
    this.#stopFollowing();
    super.didUnMount();
  }

  // Loading

  override renew(): void {
    void this.loadDetail();
  }

  /** For the user, who waits for the record and all that hangs on it. What the page shows stays until it is there. */
  readonly loadDetail = (): Promise<void> => this.#readRecord(true);

  /** Something has changed elsewhere. The user waits only for what an earlier load has failed to bring. */
  #lookAgain(): Promise<void> {
    return this.#readRecord(this.state.error !== undefined);
  }

  readonly #catchUp = (): void => {
    const { loading, error, isRefused } = this.state;
    // What nobody sees mustn't count as read. A load that is out brings the newest, and whoever waits for it needs it.
    if (document.visibilityState !== 'visible' || loading || (error !== undefined && isRefused)) return;
    void this.#lookAgain();
  };

  /** `loading` says whether the user waits for the newest answer, also when it has overtaken the one they asked for. */
  async #readRecord(isAwaited: boolean): Promise<void> {
    const { taskId } = this.props;
    if (taskId === undefined || !this.isOpen) return;
    if (isAwaited) this.patch({ loading: true, error: undefined });
    const askedAfter = countActs();
    await this.#record.run(
      () => getSummaryDetail(taskId),
      (detail) => {
        const { loading, detail: known } = this.state;
        const isNews = loading || detail.status !== this.#lastKnownStatus || detail.result_id !== known?.result_id;
        this.#takeRecord(detail);
        return isNews ? this.#loadAround(detail) : this.#report.lookAgain(detail.task_id);
      },
      (failure) => {
        if (!this.state.loading && !isGone(failure)) return;
        const error = failureText(failure, 'summary.common.loadingFailed');
        this.patch({ loading: false, error, isRefused: isRefusal(failure) });
        this.queuedAction = undefined;
        if (!isGone(failure)) return;
        this.#stopFollowing();
        tellOutdated(askedAfter);
      },
    );
  }

  readonly loadPersonalResult = (): Promise<void> => this.#withTask((taskId) => this.#report.load(taskId));

  readonly loadMembers = (): Promise<void> =>
    this.#withTask(async (taskId) => {
      this.patch({ membersLoading: true });
      await this.#members.run(
        () => getMembers(taskId),
        (members) => this.patch({ members, membersLoading: false }),
        (failure) => {
          this.patch({ membersLoading: false });
          if (this.state.members.length === 0) this.#tellOfGap(failure);
        },
      );
    });

  readonly loadSchedule = async (scheduleId: number): Promise<void> => {
    this.patch({ scheduleLoading: true });
    await this.#schedule.run(
      () => getSchedule(scheduleId),
      (scheduleItem) => this.patch({ scheduleItem, scheduleLoading: false }),
      (failure) => {
        this.#dropQueuedAction((action) => action === 'schedule');
        this.patch({ scheduleLoading: false });
        // Of any other failure the known one stays, or a dialog that is open would set up a second.
        if (!isGone(failure)) return;
        this.patch({ scheduleItem: undefined });
        this.patchDetail({ schedule_id: undefined });
      },
    );
  };

  async #withTask(load: (taskId: number) => Promise<void>): Promise<void> {
    if (this.taskId !== undefined && this.isOpen) await load(this.taskId);
  }

  #takeRecord(detail: SummaryTask): void {
    const previous = this.#lastKnownStatus;
    this.#lastKnownStatus = detail.status;
    this.messaging.notifySummaryCompleted(previous, detail).catch((failure) => {
      console.warn('[SummaryDetailPage] completion notice failed', failure);
    });
    const hasEnded = isTerminalStatus(detail.status);
    this.patch({
      detail,
      loading: false,
      ...(hasEnded && { workflow: NO_PROGRESS }),
      // Nothing will take the place of what a failed run has left.
      ...(hasEnded && detail.status !== TaskStatus.COMPLETED && { streamingContent: undefined }),
    });
    if (previous !== undefined && previous !== detail.status) this.#trackCompletion(detail.status);
    this.#publishTitle();
    // Only now the id is known of a page that was opened by a number, and a list may have come since.
    this.#announce('summary-detail-active');
    this.#run.follow(detail);
  }

  /**
   * What hangs on the record. A result that the page shows counts as read. Whoever has changed something waits for the
   * people's reports too.
   */
  async #loadAround({ task_id, status, result, result_id, schedule_id, summary_mode }: SummaryTask): Promise<void> {
    if (status === TaskStatus.COMPLETED && result_id) void markRead(task_id, { team_result_id: result_id });
    // A run that has failed or was cancelled leaves the earlier text.
    if (isTerminalStatus(status) && result) void this.#versions.load(task_id);
    if (schedule_id) {
      void this.loadSchedule(schedule_id);
    } else {
      this.#schedule.drop();
      this.patch({ scheduleItem: undefined, scheduleLoading: false });
    }
    if (summary_mode === SummaryMode.BY_PERSON) {
      await Promise.all([this.loadPersonalResult(), this.loadMembers()]);
    }
  }

  /** Without this part the page may be blank. What the service refuses isn't there for this user, such as a report before the invitation is accepted. */
  #tellOfGap(failure: unknown): void {
    if (isRefusal(failure)) return;
    this.patch({ error: failureText(failure, 'summary.common.loadingFailed'), isRefused: false });
  }

  /** Whoever waits for an action that can't happen now is told. */
  #dropQueuedAction(accepts: (action: SummaryDetailAction) => boolean): void {
    if (!this.queuedAction || !accepts(this.queuedAction)) return;
    this.queuedAction = undefined;
    beginDeed('summary.common.loadingFailed')();
  }

  // Following a run

  #stopFollowing(): void {
    this.#run.stop();
    this.#report.stop();
  }

  /** A run that has just been ordered may be streamed again. */
  followNewRun(scope: SummaryStreamScope): void {
    if (this.taskId !== undefined && this.isOpen) this.#run.startOver(this.taskId, scope);
  }

  /** The user's own report is written anew: the page shows its first stage at once. */
  startPersonalRun(): void {
    this.followNewRun('personal');
    void this.#withTask((taskId) => this.#report.startOver(taskId));
    void this.loadMembers();
  }

  #noticeFinishedReport(): void {
    if (this.taskId !== undefined) sendSummaryEvent('summary-task-regenerated', { taskIds: [this.taskId] });
    void this.loadMembers();
  }

  async #checkStatus(): Promise<void> {
    const { taskId } = this;
    if (taskId === undefined) return;
    const statuses = await batchStatus([taskId]).catch(() => undefined);
    if (!statuses || !this.isOpen) return;
    const status = statuses.find(({ id }) => id === taskId)?.status;
    // Of a task that is gone the service says nothing here. Its record's failure says it to the user.
    if (status === undefined) await this.loadDetail();
    else if (status !== this.#lastKnownStatus) await this.#lookAgain();
    else if (isMultiCollab(this.state)) await this.loadMembers();
  }

  #trackCompletion(status: TaskStatus): void {
    const result = OUTCOMES[status];
    if (result && !this.#isCompletionTracked) Zoz.shared.track('smart_summary_completed', { result });
    this.#isCompletionTracked = result !== undefined;
  }

  // Between this page and the lists

  /** Tells the other pages that this task has changed. */
  sendStatusChange(): void {
    const { taskId } = this;
    if (taskId === undefined) return;
    this.#isSpeaking = true;
    sendSummaryEvent('summary-status-change', { taskIds: [taskId] });
    this.#isSpeaking = false;
  }

  #hearOfChange(taskIds: number[]): void {
    // The page's own word isn't a list's: nobody else may be looking at the task.
    if (this.#isSpeaking || !this.#isMeant(taskIds)) return;
    this.#hearList();
    void this.#lookAgain();
  }

  /** Of a team's people a list tells nothing, so their page goes on asking. */
  #hearList(): void {
    if (!isMultiCollab(this.state)) this.#run.poll.hearList();
  }

  /** The task isn't there any more for this user. */
  readonly closePage = (): void => {
    const { onAfterMutate = putSummaryHome } = this.props;
    onAfterMutate();
  };

  #isMeant(taskIds: number[] | undefined): boolean {
    return this.taskId !== undefined && (taskIds?.includes(this.taskId) ?? false);
  }

  #announce(event: 'summary-detail-active' | 'summary-detail-inactive'): void {
    if (this.props.emitSelection && this.taskId !== undefined) sendSummaryEvent(event, { taskId: this.taskId });
  }

  #publishTitle(): void {
    const { detail } = this.state;
    if (!this.props.emitSelection || !detail) return;
    const primaryTitle = taskHeading(detail);
    if (primaryTitle) titleContextStore.set(TITLE_KEY, { primaryTitle, moduleTitle: t('summary.menu.title') }, this);
    else titleContextStore.clear(TITLE_KEY, this);
  }
}
