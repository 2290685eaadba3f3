import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { AgentProgress } from '../../service/agentChat';
import { genRequestId, genSessionId } from '../../service/agentChatKeys';
import { normalizeWorkspaceError, SummaryWorkspaceApiError } from '../protocol/errors';
import type {
  ProcessStep,
  SummaryWorkbenchModel,
  SummaryWorkbenchResponse,
  SummaryWorkbenchScope,
} from '../protocol/records';
import {
  type SavedPreview,
  type SummaryWorkbenchService,
  summaryWorkbenchService,
  type WorkbenchMessage,
} from '../protocol/workbenchService';
import { canSaveCurrentPreview, isTeamProposalConfirmable } from './artifacts';
import { followWorkflow } from './followWorkflow';
import {
  addMessage,
  applySummaryResponse,
  attachSummaryMessageProcess,
  catchUpWithHistory,
  createSummaryWorkbenchModel,
  hasAcceptedTurn,
  hasWorkflowEnded,
  markCurrentSummaryPreviewSaved,
  updateSummaryScope,
} from './model';
import { countDaysAnew, sameSummaryWorkbenchScope, scopeFingerprint } from './scope';

const MAX_STEPS = 50;

type Activity = 'loading' | 'sending' | 'confirming' | 'saving';

interface Options {
  scope: SummaryWorkbenchScope;
  spaceId?: string;
  /** An earlier conversation to go on with. */
  sessionId?: string;
  /** Told which conversation to remember; none when the service has forgotten it. */
  onSessionIdChange?(sessionId: string | undefined): void;
}

/**
 * One conversation with the agent. It does one thing at a time, and what comes after the user has moved on changes
 * nothing. A repetition after a failure carries the same id, so that the service does nothing twice.
 */
export class SummaryWorkbenchController extends ProviderListener {
  model: SummaryWorkbenchModel;
  /** What the agent has done so far for the message that is under way. */
  steps: ProcessStep[] = [];
  failure?: SummaryWorkspaceApiError;
  /** An earlier conversation isn't here yet. Without it there is neither a scope nor anything to go on with. */
  awaitsHistory: boolean;

  readonly #service: SummaryWorkbenchService;
  readonly #options: Options;
  #sessionId: string;
  #operation?: { activity: Activity; abort: AbortController };
  /** A message that the service may or may not have got. */
  #lostMessage?: { identity: string; requestId: string };
  /** Which request each answer belongs to. Saving a preview names it. */
  readonly #requestIds = new Map<string, string>();
  readonly #idempotencyKeys = new Map<string, string>();
  #isShown = false;
  #followed?: { task: string; abort: AbortController };

  constructor(options: Options, service = summaryWorkbenchService) {
    super();
    this.#options = options;
    this.#service = service;
    this.#sessionId = options.sessionId ?? genSessionId();
    this.awaitsHistory = options.sessionId !== undefined;
    // From the first drawing on, so that no failure shows for a moment.
    if (this.awaitsHistory) this.#operation = { activity: 'loading', abort: new AbortController() };
    this.model = createSummaryWorkbenchModel(options.scope);
  }

  /** What is under way. Until it ends, nothing else begins. */
  get activity(): Activity | undefined {
    return this.#operation?.activity;
  }

  /** For a page that is shown. Brings the earlier conversation, and may be called again when that has failed. */
  async start(): Promise<void> {
    this.#isShown = true;
    if (!this.awaitsHistory) return;
    await this.#run(
      'loading',
      (options) => this.#service.loadSession(this.#sessionId, options),
      (session) => {
        this.awaitsHistory = false;
        if (session) this.model = session.model;
        else this.#startOver();
      },
    );
  }

  /** The user may have gone on with the conversation in another window. */
  override async renew(): Promise<void> {
    const sessionId = this.#sessionId;
    if (this.awaitsHistory || !hasAcceptedTurn(this.model)) return;
    const request = this.#service.loadSession(sessionId, { spaceId: this.#options.spaceId });
    const session = await request.catch(() => undefined);
    if (!session || !this.#isShown || this.#operation || sessionId !== this.#sessionId) return;
    this.model = catchUpWithHistory(this.model, session.model);
    this.#changed();
  }

  stop(): void {
    this.#isShown = false;
    this.#cancel();
    this.#changed();
  }

  /** Each operation answers nothing when it fails or cannot begin now. */
  async send(
    text: string,
    { origin, action }: Pick<WorkbenchMessage, 'origin' | 'action'>,
  ): Promise<SummaryWorkbenchResponse | undefined> {
    if (this.#operation) return undefined;
    const context = this.#context();
    const { scope, scopeVersion } = context;
    const identity = JSON.stringify([scopeVersion, scopeFingerprint(scope), text, origin, action]);
    if (this.#lostMessage?.identity !== identity) this.#lostMessage = { identity, requestId: genRequestId() };
    const { requestId } = this.#lostMessage;
    const messageId = `local-user:${requestId}`;

    this.model = addMessage(this.model, { id: messageId, role: 'user', content: text, scopeVersion });
    // Remembered before there is an answer, so that one which a reload cuts off is found again.
    this.#options.onSessionIdChange?.(context.sessionId);
    return this.#run(
      'sending',
      (options) => {
        const message = { text, origin, action, requestId };
        return this.#service.sendMessage(context, message, { ...options, onProgress: this.#addStep });
      },
      (response) => {
        this.#lostMessage = undefined;
        this.#requestIds.set(response.message.id, requestId);
        this.#accept(response);
      },
      ({ retryable }) => {
        if (!retryable) this.#lostMessage = undefined;
        this.#attachSteps(messageId, 'failed');
      },
    );
  }

  async confirmWorkflow(): Promise<SummaryWorkbenchResponse | undefined> {
    const proposal = this.model.pendingProposal;
    if (this.#operation || !proposal || !isTeamProposalConfirmable(this.model)) return undefined;
    const idempotencyKey = this.#idempotencyKey('confirm', proposal.messageId, proposal.proposalVersion);
    return this.#run(
      'confirming',
      (options) => this.#service.confirmWorkflow(this.#context(), proposal, { ...options, idempotencyKey }),
      (response) => this.#accept(response),
    );
  }

  async savePreview(title: string): Promise<SavedPreview | undefined> {
    const preview = this.model.currentPreview;
    if (this.#operation || !preview || !canSaveCurrentPreview(this.model)) return undefined;
    const idempotencyKey = this.#idempotencyKey('save', preview.messageId, preview.version, title);
    const requestId = this.#requestIds.get(preview.messageId);
    return this.#run(
      'saving',
      (options) =>
        this.#service.savePreview(this.#context(), preview, { title, requestId }, { ...options, idempotencyKey }),
      () => {
        this.model = markCurrentSummaryPreviewSaved(this.model);
      },
    );
  }

  updateScope(chosen: SummaryWorkbenchScope): void {
    const scope = countDaysAnew(chosen, this.model.scope);
    if (sameSummaryWorkbenchScope(scope, this.model.scope)) return;
    this.#cancel();
    this.failure = undefined;
    this.model = updateSummaryScope(this.model, scope);
    this.#changed();
  }

  /** Begins another conversation, as if the page had just opened. */
  reset(): void {
    this.#cancel();
    this.#startOver(this.#options.scope);
    this.failure = undefined;
    this.#changed();
  }

  readonly clearFailure = (): void => {
    if (!this.failure) return;
    this.failure = undefined;
    this.notifyListener();
  };

  #context() {
    const { scope, scopeVersion } = this.model;
    return { sessionId: this.#sessionId, scope, scopeVersion };
  }

  async #run<Answer>(
    activity: Activity,
    request: (options: { signal: AbortSignal; spaceId?: string }) => Promise<Answer>,
    onAnswer: (answer: Answer) => void,
    onFailure?: (failure: SummaryWorkspaceApiError) => void,
  ): Promise<Answer | undefined> {
    const abort = new AbortController();
    this.#operation = { activity, abort };
    this.steps = [];
    this.failure = undefined;
    this.#changed();

    const settle = (change: () => void) => {
      if (abort.signal.aborted) return;
      this.#operation = undefined;
      change();
      this.#changed();
    };
    try {
      const answer = await request({ signal: abort.signal, spaceId: this.#options.spaceId });
      settle(() => onAnswer(answer));
      return abort.signal.aborted ? undefined : answer;
    } catch (failure) {
      settle(() => {
        this.failure = normalizeWorkspaceError(failure);
        onFailure?.(this.failure);
      });
      return undefined;
    }
  }

  #cancel(): void {
    this.#operation?.abort.abort();
    this.#operation = undefined;
  }

  #accept(response: SummaryWorkbenchResponse): void {
    const { message, sessionId } = response;
    const hasFailed = message.resultType === 'error';
    this.#sessionId = sessionId;
    this.#options.onSessionIdChange?.(sessionId);
    this.model = applySummaryResponse(this.model, response);
    this.#attachSteps(message.id, hasFailed ? 'failed' : 'completed');
    if (hasFailed) this.failure = new SummaryWorkspaceApiError('business', message.content);
  }

  readonly #addStep = ({ phase, count }: AgentProgress): void => {
    this.steps = [...this.steps, { phase, count }].slice(-MAX_STEPS);
    this.notifyListener();
  };

  #attachSteps(messageId: string, status: 'completed' | 'failed'): void {
    if (this.steps.length === 0) return;
    this.model = attachSummaryMessageProcess(this.model, messageId, { status, steps: this.steps });
  }

  #idempotencyKey(...identity: (string | number)[]): string {
    const action = identity.join(':');
    const key = this.#idempotencyKeys.get(action) ?? genRequestId();
    this.#idempotencyKeys.set(action, key);
    return key;
  }

  #startOver(scope = this.model.scope): void {
    this.#sessionId = genSessionId();
    this.awaitsHistory = false;
    this.#lostMessage = undefined;
    this.#requestIds.clear();
    this.#idempotencyKeys.clear();
    this.model = createSummaryWorkbenchModel(scope);
    this.#options.onSessionIdChange?.(undefined);
  }

  // A started task goes on without the user, and its end shows by itself

  #changed(): void {
    const { workflow } = this.model;
    const isWatching = this.#isShown && !this.#operation && workflow?.resultType === 'workflow_started';
    const task = isWatching ? `${this.#sessionId}:${workflow.taskId}` : undefined;
    if (task !== this.#followed?.task) {
      this.#followed?.abort.abort();
      this.#followed = task ? { task, abort: new AbortController() } : undefined;
      if (workflow && this.#followed) void this.#follow(workflow.taskId, this.#followed.abort.signal);
    }
    this.notifyListener();
  }

  async #follow(taskId: number, signal: AbortSignal): Promise<void> {
    try {
      await followWorkflow(() => this.#catchUp(taskId, signal), signal);
    } catch (failure) {
      if (signal.aborted) return;
      this.failure = normalizeWorkspaceError(failure);
      this.notifyListener();
    }
  }

  /** Answers whether there is nothing more to wait for. */
  async #catchUp(taskId: number, signal: AbortSignal): Promise<boolean> {
    const session = await this.#service.loadSession(this.#sessionId, { signal, spaceId: this.#options.spaceId });
    if (signal.aborted) return true;
    if (session && !hasWorkflowEnded(session.model, taskId)) return false;

    if (session) {
      this.model = catchUpWithHistory(this.model, session.model);
      this.failure = undefined;
    } else {
      this.#startOver();
      this.failure = new SummaryWorkspaceApiError('business', t('summary.workbench.errors.sessionExpired'));
    }
    this.#changed();
    return true;
  }
}
