import { isTerminalStatus } from '../../service/labels';
import type { SummaryTask, WorkflowStage } from '../../service/records';
import type { SummaryStreamScope } from '../../service/streams';
import type { DetailStore } from './DetailStore';
import { isByPerson, isInvited, isMultiPerson, personalReady } from './detailRules';
import { ResultStream, type StreamEnd } from './ResultStream';
import { StatusPoll } from './StatusPoll';

interface RunHandlers {
  /** The user's own report has come as far as this. */
  onStage(stage: WorkflowStage): void;
  /** A text is finished, or has failed. */
  onEnd(): void;
  /** It is time to ask for the status. */
  onCheck(): void;
}

const TEXTS = { personal: 'streamingContent', team: 'teamStreamingContent' } as const;

/** Watches the service write: by the streams of both texts, and by a look at the status now and then. */
export class RunFollower {
  readonly poll: StatusPoll;
  readonly #store: DetailStore;
  readonly #handlers: RunHandlers;
  readonly #streams: Record<SummaryStreamScope, ResultStream>;

  constructor(store: DetailStore, handlers: RunHandlers) {
    this.#store = store;
    this.#handlers = handlers;
    this.poll = new StatusPoll(handlers.onCheck);
    const streamOf = (scope: SummaryStreamScope, onStage?: RunHandlers['onStage']) =>
      new ResultStream(scope, {
        onText: (text) => this.#show(scope, text),
        onStage,
        onEnd: (end) => this.#end(scope, end),
      });
    this.#streams = { personal: streamOf('personal', handlers.onStage), team: streamOf('team') };
  }

  /** Begins, goes on or ends, as the task that the store has just got says. */
  follow({ task_id, status }: SummaryTask): void {
    const { state } = this.#store;
    const { personal, team } = this.#streams;
    // The stored report has taken its place. In a new run it would stand there as if it were being written.
    if (personalReady(state)) this.#show('personal', undefined);
    if (isTerminalStatus(status)) {
      this.stop();
    } else {
      this.poll.start();
      // Who hasn't accepted yet has no report, and a stream that fails isn't tried again.
      if (isByPerson(state) && !isInvited(state)) personal.open(task_id);
      if (isByPerson(state) && isMultiPerson(state)) team.open(task_id);
    }
    if (!team.isOpen) this.#show('team', undefined);
  }

  stop(): void {
    this.poll.stop();
    this.#streams.personal.close();
    this.#streams.team.close();
  }

  /** A run that has just been ordered may be streamed again. */
  startOver(taskId: number, scope: SummaryStreamScope): void {
    this.#show(scope, undefined);
    this.#streams[scope].startOver(taskId);
  }

  #end(scope: SummaryStreamScope, end: StreamEnd): void {
    // A finished text stays until the stored one takes its place.
    if (end !== 'done') this.#show(scope, undefined);
    if (end === 'cut') this.poll.start();
    else this.#handlers.onEnd();
  }

  #show(scope: SummaryStreamScope, text: string | undefined): void {
    this.#store.patch({ [TEXTS[scope]]: text });
  }
}
