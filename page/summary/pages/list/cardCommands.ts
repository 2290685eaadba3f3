/*
 * Turns a press on a task's card into one of three paths: the host opens a page for it, a dialog
 * asks first, or a service call goes out at once. Confirmed and direct commands end in the same
 * routine, which looks up the call and its texts in a table, reports how it went, and on success
 * asks lists to reload and the attention badge to refresh. The set of busy task ids is shared by
 * these calls, so that two for one task don't overlap.
 */
import { bus } from '@/framework/app/bus';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { vzConfirm } from '@/framework/controls/vzConfirm';
import { type TextKey, t } from '@/framework/text/i18n';
import { refreshSummaryAttentionBadge } from '../../attention/attentionCount';
import { sendSummaryEvent } from '../../events';
import { leaveSummary, respondToTask } from '../../service/calls/members';
import { cancelSummary, deleteSummary, regenerateSummary } from '../../service/calls/tasks';
import type { SummaryDetailAction } from '../../service/pendingActions';
import { type SummaryTask, TriggerType } from '../../service/records';
import type { CardAction } from './cardRules';

interface Change {
  send(task: SummaryTask): Promise<void>;
  done: TextKey;
  /**
   * Where it is left out, #change falls back to the general 'summary.common.operationFailed'.
   */
  failed?: TextKey;
}

/**
 * `satisfies` checks each entry but keeps the exact keys, and #change takes its commands from
 * those keys.
 */
const CHANGES = {
  accept: { send: ({ task_id }) => respondToTask(task_id, 'accept'), done: 'summary.action.accepted' },
  reject: { send: ({ task_id }) => respondToTask(task_id, 'reject'), done: 'summary.action.rejected' },
  cancel: { send: ({ task_id }) => cancelSummary(task_id, 'list'), done: 'summary.list.cancelSuccess' },
  retry: {
    send: ({ task_id, status }) => regenerateSummary(task_id, undefined, status),
    done: 'summary.list.retrySuccess',
  },
  leave: {
    send: ({ task_id }) => leaveSummary(task_id),
    done: 'summary.list.leaveSuccess',
    failed: 'summary.list.leaveFailed',
  },
  delete: {
    async send({ task_id, origin_channel_id = '' }) {
      await deleteSummary(task_id, 'list');
      // Sent only once the deletion has gone through. ChatSummariesVM then forgets what it knew of
      // that channel and asks again at the next click.
      sendSummaryEvent('chat-summary-deleted', { taskId: task_id, channelId: origin_channel_id });
    },
    done: 'summary.list.deleteSuccess',
    failed: 'summary.common.deleteFailed',
  },
} satisfies Record<string, Change>;

/**
 * The keys are the commands that need a yes first. A new key also needs its branch in `run`, or
 * the command goes out unasked.
 */
const QUESTIONS = {
  delete: {
    title: 'summary.summaryCard.confirmDeleteTitle',
    content: 'summary.summaryCard.confirmDeleteDesc',
    okText: 'summary.common.delete',
  },
  leave: {
    title: 'summary.summaryCard.confirmLeaveTitle',
    content: 'summary.summaryCard.confirmLeaveDesc',
    okText: 'summary.common.confirm',
  },
} as const;

export type CardCommand = CardAction | 'accept' | 'reject';

interface ListHost {
  openTask(taskId: number, action: SummaryDetailAction): void;
  closeTask(taskId: number): void;
  continueOptimizing(task: SummaryTask): void;
}

/** Carries out what a card offers. Some of it is done by the task's own page, which opens for it. */
export class CardCommands {
  readonly #host: ListHost;
  readonly #busyTasks = new Set<number>();

  constructor(host: ListHost) {
    this.#host = host;
  }

  /**
   * An arrow function in a field, so it keeps its `this` when handed on as a callback. The page
   * check has to come before #change, which would otherwise send an agent task's retry straight to
   * the service.
   */
  readonly run = (command: CardCommand, task: SummaryTask): void => {
    if (command === 'continue') this.#host.continueOptimizing(task);
    else if (isForItsPage(command, task)) this.#host.openTask(task.task_id, command);
    else if (command === 'delete' || command === 'leave') this.#ask(command, task);
    else void this.#change(command, task);
  };

  #ask(command: keyof typeof QUESTIONS, task: SummaryTask): void {
    const { title, content, okText } = QUESTIONS[command];
    const onOk = () => void this.#change(command, task);
    vzConfirm({ title: t(title), content: t(content), okText: t(okText), okType: 'danger', onOk });
  }

  /** A second press waits for the end of the first. */
  async #change(command: keyof typeof CHANGES, task: SummaryTask): Promise<void> {
    // Keyed by task and not by command: while a retry of task 7 is on its way, a cancel of task 7
    // returns here without a call, and task 8 isn't affected.
    if (this.#busyTasks.has(task.task_id)) return;
    this.#busyTasks.add(task.task_id);
    // The annotation widens the entry to Change, as `failed` can't be read from entries that lack
    // it.
    const { send, done, failed = 'summary.common.operationFailed' }: Change = CHANGES[command];
    const complain = beginDeed(failed, `${command} ${task.task_id}`);
    try {
      await send(task);
      toast.success(t(done));
      if (command === 'delete' || command === 'leave') this.#host.closeTask(task.task_id);
      bus.emit('summary-list-refresh-requested');
      // Not awaited, so the task is free again without waiting for the badge.
      void refreshSummaryAttentionBadge();
    } catch (failure) {
      complain(failure);
    } finally {
      // Runs after a failure too, or the task would take no further command from this object.
      this.#busyTasks.delete(task.task_id);
    }
  }
}

/** An agent's task can't just be run again: its page asks first. */
function isForItsPage(command: CardCommand, { trigger_type }: SummaryTask): command is SummaryDetailAction {
  if (command === 'retry') return trigger_type === TriggerType.AGENT;
  return command === 'regenerate' || command === 'edit' || command === 'schedule';
}
