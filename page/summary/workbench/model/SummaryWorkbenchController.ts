import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { isRecent } from '@/imClient/clock';
import type { AgentProgress } from '../../service/agentChat';
import { genRequestId, genSessionId } from '../../service/agentChatKeys';
import { normalizeWorkspaceError, SummaryWorkspaceApiError } from '../protocol/errors';
import type {
  ProcessStep,
  SummaryWorkbenchMessage,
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
  findAnswer,
  hasAcceptedTurn,
  hasWorkflowEnded,
  markCurrentSummaryPreviewSaved,
  updateSummaryScope,
} from './model';
import { countDaysAnew, sameSummaryWorkbenchScope, scopeFingerprint } from './scope';

const MAX_STEPS = 50;
/** For so long the agent may still be answering what was sent before the page opened or the line broke. */
const ANSWER_TIMEOUT_MS = 120_000;

type Activity = 'loading' | 'sending' | 'confirming' | 'saving';

interface Options {
  scope: SummaryWorkbenchScope;
  spaceId?: string;
  /** An earlier conversation to go on with. */
  sessionId?: string;
  /** Told which conversation to remember; none when the service has forgotten it. */
  onSessionIdChange?(sessionId: string | undefined): void;
  /** Told of a message that seemed lost and has its answer after all. */
  onAnswered?(text: string, answer: SummaryWorkbenchMessage): void;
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
  /** The service may or may not have got it. Nothing but its text is known of what an earlier page has sent. */
  #lostMessage?: { text: string; messageId: string; identity: string; requestId: string };
  /** When the service was first seen to have a question without an answer. */
  #unansweredSince?: number;
  /** Which request each answer belongs to. Saving a preview names it. */
  readonly #requestIds = new Map<string, string>();
  readonly #idempotencyKeys = new Map<string, string>();
  #isShown = false;
  #followed?: { what: string; abort: AbortController };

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

  /** Also what an earlier page has asked. What seems lost of this one's can be sent again as it was. */
  get isAnswering(): boolean {
    const isAsked = this.activity === 'sending' || this.activity === 'confirming';
    return isAsked || (this.#followed !== undefined && this.#isAnswerDue && !this.#lostMessage?.requestId);
  }

  get #isAnswerDue(): boolean {
    return this.#unansweredSince !== undefined && isRecent(this.#unansweredSince, ANSWER_TIMEOUT_MS);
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
        if (!session) return this.#startOver();
        this.model = session.model;
        const last = session.model.messages.at(-1);
        if (last?.role !== 'user') return;
        this.#lostMessage = { text: last.content, messageId: last.id, identity: '', requestId: '' };
        this.#unansweredSince = Date.now();
      },
    );
  }

  /** The user may have gone on with the conversation in another window, or a message may have got through after all. */
  override async renew(): Promise<void> {
    const sessionId = this.#sessionId;
    const { messages } = this.model;
    if (this.awaitsHistory || !(this.#lostMessage || hasAcceptedTurn(this.model))) return;
    const request = this.#service.loadSession(sessionId, { spaceId: this.#options.spaceId });
    const session = await request.catch(() => undefined);
    const isLate = this.#operation || sessionId !== this.#sessionId || messages !== this.model.messages;
    if (!session || !this.#isShown || isLate) return;
    // What was given up is followed again.
    if (this.#awaited && !this.#followed) this.failure = undefined;
    this.#takeHistory(session.model);
    this.#changed();
  }

  /** For a page that has closed. What it has sent, saved or started goes on. */
  stop(): void {
    this.#isShown = false;
    if (this.activity === 'loading') this.#cancel();
    const { abort } = this.#operation ?? {};
    // A stream that never ends would keep its connection, of which a browser has few.
    if (abort) AbortSignal.timeout(ANSWER_TIMEOUT_MS).addEventListener('abort', () => abort.abort());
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
    if (this.#lostMessage?.identity !== identity) {
      const requestId = genRequestId();
      this.#lostMessage = { text, messageId: `local-user:${requestId}`, identity, requestId };
    }
    const { messageId, requestId } = this.#lostMessage;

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
    this.#lostMessage = undefined;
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
    this.#lostMessage = this.#unansweredSince = undefined;
    this.#requestIds.clear();
    this.#idempotencyKeys.clear();
    this.model = createSummaryWorkbenchModel(scope);
    this.#options.onSessionIdChange?.(undefined);
  }

  /** What the service has by now. It may hold a message that seemed lost, and the answer to it. */
  #takeHistory(history: SummaryWorkbenchModel): void {
    const { model } = this;
    const lost = this.#lostMessage;
    const last = history.messages.at(-1);
    const isQuestion = last?.role === 'user';
    this.#unansweredSince = isQuestion ? (this.#unansweredSince ?? Date.now()) : undefined;
    // A repetition takes its place.
    if (lost && isQuestion && last.content === lost.text) lost.messageId = last.id;

    const answer = lost && findAnswer(history, lost.text);
    if (!answer || model.messages.some(({ id }) => id === answer.id)) {
      this.model = catchUpWithHistory(model, history);
      return;
    }
    this.#lostMessage = undefined;
    if (lost.requestId) this.#requestIds.set(answer.id, lost.requestId);
    // The scope, too, is the one that the agent has answered for.
    this.model = catchUpWithHistory({ ...model, scope: history.scope, scopeVersion: history.scopeVersion }, history);
    const hasFailed = answer.resultType === 'error';
    this.failure = hasFailed ? new SummaryWorkspaceApiError('business', answer.content) : undefined;
    if (!hasFailed) this.#options.onAnswered?.(lost.text, answer);
  }

  // What goes on without the user shows by itself: a started task, and an answer that this page wasn't there for

  get #awaited(): string | undefined {
    const { workflow } = this.model;
    const task = workflow?.resultType === 'workflow_started' && workflow.taskId;
    const isWatching = this.#isShown && !this.#operation && (task || this.#isAnswerDue);
    return isWatching ? [this.#sessionId, task, this.#isAnswerDue].join(':') : undefined;
  }

  #changed(): void {
    this.#watch();
    this.notifyListener();
  }

  #watch(): void {
    const what = this.#awaited;
    if (what === this.#followed?.what) return;
    this.#followed?.abort.abort();
    this.#followed = what ? { what, abort: new AbortController() } : undefined;
    if (this.#followed) void this.#follow(this.#followed.abort.signal);
  }

  async #follow(signal: AbortSignal): Promise<void> {
    try {
      await followWorkflow(() => this.#catchUp(signal), signal);
    } catch (failure) {
      if (signal.aborted) return;
      this.#followed = undefined;
      this.failure = normalizeWorkspaceError(failure);
      this.notifyListener();
    }
  }

  /** Answers whether there is nothing more to wait for. */
  async #catchUp(signal: AbortSignal): Promise<boolean> {
    const session = await this.#service.loadSession(this.#sessionId, { signal, spaceId: this.#options.spaceId });
    if (signal.aborted) return true;
    if (!session) {
      this.#startOver();
      this.failure = new SummaryWorkspaceApiError('business', t('summary.workbench.errors.sessionExpired'));
      this.#changed();
      return true;
    }
    const { workflow } = this.model;
    const hasEnded = workflow?.resultType === 'workflow_started' && hasWorkflowEnded(session.model, workflow.taskId);
    const isAnswered = this.#unansweredSince !== undefined && session.model.messages.at(-1)?.role === 'assistant';
    if (hasEnded || isAnswered) {
      this.failure = undefined;
      this.#takeHistory(session.model);
    }
    // Also when nothing is new: the agent may have taken too long.
    this.#changed();
    return signal.aborted;
  }
}
