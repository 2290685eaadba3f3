import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed, type Complain } from '@/framework/controls/deed';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { type TextKey, t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { isRecent } from '@/imClient/clock';
import { failureText } from '../../detail/model/failures';
import {
  type AgentChatMessage,
  type AgentChatReply,
  type AgentChatRequest,
  type AgentProgress,
  type AgentStream,
  type AgentStreamError,
  agentChat,
  agentChatStream,
  getAgentChatHistory,
} from '../../service/agentChat';
import {
  type AgentChatPlace,
  genRequestId,
  genSessionId,
  keepAgentChat,
  takeAgentChat,
} from '../../service/agentChatKeys';
import { createAgentSummary } from '../../service/calls/tasks';
import { SummaryFailure } from '../../service/httpClient';
import { KeptRequest } from '../../service/KeptRequest';
import type { ChatCandidate, SavedAgentSummary, SummaryTaskReference } from '../../service/records';
import { trackAgentSummaryQuality } from '../../workbench/agentSummaryQuality';
import { announceTask, type CreationSetting } from '../announceTask';
import { createAgentTaskBody } from '../createBody';
import { SourceChoice } from '../SourceChoice';

const REPLY_FAILED = 'summary.common.createFailed';
const REPLY_TIMEOUT_MS = 120_000;
const HISTORY_INTERVAL_MS = 3000;

const NOTHING_TO_SAVE = 40004;
const NO_SOURCE = 40001;

/** How the latest reply comes about, or came about. */
export interface AgentProcess {
  steps: readonly AgentProgress[];
  startedAt: number;
  /** Absent while it goes on. */
  endedAt?: number;
  isExpanded: boolean;
}

/** A chat with the agent that ends in a summary. It outlives the page: each conversation has one, kept by the service. */
export class AgentChatVM extends ProviderListener {
  messages: readonly AgentChatMessage[] = [];
  text = '';
  readonly sources: SourceChoice;
  process?: AgentProcess;
  /** The earlier summary that the new one builds upon. */
  reference?: SummaryTaskReference;
  isPickingReference = false;
  showsReference = false;
  /** Of the summary that is about to be saved. */
  saveTitle?: string;
  isSaving = false;

  readonly #setting: () => CreationSetting;
  /** The space is that of the page, whichever the window shows when an answer comes. */
  readonly #place: AgentChatPlace;
  readonly #history = new LatestAnswer();
  #historyTimer?: ReturnType<typeof setTimeout>;
  readonly #turns = new LatestAnswer();
  readonly #kept: KeptRequest<{ text: string; chats: readonly ChatCandidate[] }>;
  #sessionId = '';
  #requestId = '';
  #stream?: AgentStream;
  #isOpen = false;

  constructor(setting: () => CreationSetting) {
    super();
    this.#setting = setting;
    const { channel, derivedFromTask } = setting();
    this.#place = { spaceId: ZERuv.shared.currentSpaceId, chatId: channel?.channelID };
    this.sources = new SourceChoice(channel, () => {
      // A message without a reply is still a draft.
      this.#keepDraft(this.text || (this.#kept.read().text ?? ''));
      this.#keep();
    });
    this.#kept = new KeptRequest('summary:agent', channel);
    // It begins anew, but for what is typed.
    if (derivedFromTask && !this.#kept.isWritten) this.#kept.forget();
    const { text = '', chats } = this.#kept.read();
    this.text = text;
    if (chats) this.sources.restore({ chats });
    if (derivedFromTask) {
      this.#quote(derivedFromTask);
      return;
    }
    const earlier = takeAgentChat(this.#place);
    // What was chosen without a text is meant for its own conversation.
    if (earlier.chats && !(text && chats)) this.sources.restore({ chats: earlier.chats });
    this.#sessionId = earlier.sessionId;
    this.#requestId = earlier.requestId ?? '';
    this.reference = earlier.reference;
  }

  override didMount(): void {
    this.#isOpen = true;
    if (this.#sessionId) this.#loadHistory(this.#sessionId);
  }

  override didUnMount(): void {
    this.#isOpen = false;
    this.#dropHistory();
    this.#endTurn();
  }

  /** A history that didn't arrive may do so now. */
  override renew(): void {
    if (this.#sessionId && this.messages.length === 0) this.#loadHistory(this.#sessionId);
  }

  get isAnswering(): boolean {
    return this.process !== undefined && this.process.endedAt === undefined;
  }

  get canSend(): boolean {
    return this.text.trim() !== '' && !this.isAnswering;
  }

  get canSave(): boolean {
    return this.messages.some(({ role }) => role === 'assistant');
  }

  /** Without its history a chat starts empty, and still goes on. `since` says from when on a reply has been awaited. */
  #loadHistory(sessionId: string, since?: number): void {
    void this.#history.run(
      () => getAgentChatHistory(sessionId),
      ({ messages }) => {
        this.messages = messages;
        // What had gone out when the page was left is no draft any more.
        const lastSent = messages.findLast(({ role }) => role === 'user');
        if (since === undefined && lastSent?.content === this.text.trim()) this.type('');
        this.notifyListener();
        this.#awaitReply(sessionId, since);
      },
      () => this.#awaitReply(sessionId, since),
    );
  }

  /** The agent may still be answering what an earlier page has sent. */
  #awaitReply(sessionId: string, since = Date.now()): void {
    if (this.messages.at(-1)?.role !== 'user' || !isRecent(since, REPLY_TIMEOUT_MS)) return;
    this.#historyTimer = setTimeout(() => this.#loadHistory(sessionId, since), HISTORY_INTERVAL_MS);
  }

  #dropHistory(): void {
    clearTimeout(this.#historyTimer);
    this.#history.drop();
  }

  readonly type = (text: string): void => {
    this.text = text;
    this.#keepDraft(text);
    this.notifyListener();
  };

  #keepDraft(text: string): void {
    this.#kept.keep({ text, chats: this.sources.chats });
  }

  // A message and its reply

  readonly send = (): void => {
    if (!this.canSend) return;
    const request = this.#request(this.text.trim());
    Zoz.shared.track('smart_summary_agent_message_sent', { has_reference: this.reference !== undefined });
    this.#dropHistory();
    this.#takeSession(request.session_id);
    // It stays a draft until there is a reply: the session may have expired, and the page closes.
    this.text = '';
    this.messages = [...this.messages, { role: 'user', content: request.message }];
    this.process = { steps: [], startedAt: Date.now(), isExpanded: true };
    this.notifyListener();

    const isCurrent = this.#turns.begin();
    const complain = beginDeed(REPLY_FAILED);
    this.#stream = agentChatStream(request, {
      onProgress: (step) => this.#addStep(step),
      onDone: (reply) => this.#takeReply(request, reply),
      onError: (error) => void this.#askAgain(request, error, isCurrent, complain),
    });
  };

  #request(message: string): AgentChatRequest {
    const chats = this.sources.chats.map(({ chat_id, chat_type, name, is_archived }) => ({
      chat_id,
      chat_type,
      name,
      ...(is_archived && { is_archived }),
    }));
    return {
      session_id: this.#sessionId || genSessionId(),
      message,
      profile: this.reference ? 'summary_refine' : 'summary',
      request_id: genRequestId(),
      ...(this.reference && { referenced_task_ids: [this.reference.task_id] }),
      ...(chats.length > 0 && { selected_channels: chats }),
    };
  }

  /** The service reports a phase again and again while it counts on. */
  #addStep(step: AgentProgress): void {
    if (!this.process) return;
    const { steps } = this.process;
    const last = steps.at(-1);
    const isSamePhase = last?.phase === step.phase;
    const next = { ...step, count: step.count ?? (isSamePhase ? last.count : undefined) };
    this.process = { ...this.process, steps: [...(isSamePhase ? steps.slice(0, -1) : steps), next] };
    this.notifyListener();
  }

  /** After a passing failure, the same message goes out once more as a plain request. The service knows it by its id. */
  async #askAgain(
    request: AgentChatRequest,
    error: AgentStreamError,
    isCurrent: () => boolean,
    complain: Complain,
  ): Promise<void> {
    complain(`${t('summary.common.agentChat.error')}: ${error.message}`);
    if (!error.transient) {
      this.#endProcess(true);
      return;
    }
    try {
      const reply = await agentChat(request);
      // The message has got through after all.
      beginDeed(REPLY_FAILED);
      if (isCurrent()) this.#takeReply(request, reply);
    } catch (failure) {
      if (!isCurrent()) return;
      console.error('[summary agent] the message got no reply', failure);
      complain();
      this.#endProcess(true);
    }
  }

  #takeReply(request: AgentChatRequest, { reply, session_id }: AgentChatReply): void {
    const content = reply || t('summary.common.agentPanel.noReply');
    this.messages = [...this.messages, { role: 'assistant', content }];
    this.#requestId = request.request_id;
    this.#takeSession(session_id || request.session_id);
    if (!this.text) this.#keepDraft('');
    this.#endProcess(false);
  }

  #takeSession(sessionId: string): void {
    this.#sessionId = sessionId;
    this.#keep();
  }

  #keep(): void {
    const { reference, sources } = this;
    const conversation = { sessionId: this.#sessionId, requestId: this.#requestId, reference, chats: sources.chats };
    const hasBegun = this.#sessionId !== '' || reference !== undefined;
    keepAgentChat(this.#place, hasBegun ? conversation : undefined);
  }

  #endProcess(isExpanded: boolean): void {
    if (this.process) this.process = { ...this.process, endedAt: Date.now(), isExpanded };
    this.notifyListener();
  }

  /** Whatever is still to come of the running turn no longer counts. */
  #endTurn(): void {
    this.#stream?.close();
    this.#turns.drop();
  }

  readonly toggleProcess = (): void => {
    if (!this.process) return;
    const isExpanded = !this.process.isExpanded;
    if (isExpanded) {
      const step_count = this.process.steps.length;
      Zoz.shared.track('smart_summary_agent_process_viewed', { step_count, session_id: this.#sessionId });
    }
    this.process = { ...this.process, isExpanded };
    this.notifyListener();
  };

  readonly startNewSession = (): void => {
    this.#dropHistory();
    this.#endTurn();
    this.#sessionId = this.#requestId = '';
    this.messages = [];
    this.process = undefined;
    // A text stays, and so does what was chosen for it.
    if (!this.text) this.reference = undefined;
    this.#keep();
    this.isPickingReference = this.showsReference = false;
    if (this.#isOpen && !this.text) this.#keepDraft('');
    this.notifyListener();
  };

  // The quoted summary

  readonly pickReference = (isPicking: boolean): void => {
    this.isPickingReference = isPicking;
    this.notifyListener();
  };

  readonly chooseReference = (task: SummaryTaskReference): void => {
    this.#quote(task);
    this.pickReference(false);
  };

  #quote({ task_id, title }: SummaryTaskReference): void {
    this.reference = { task_id, title: title || '' };
    this.#keep();
  }

  readonly removeReference = (): void => {
    const referenced_summary_id = this.reference?.task_id;
    Zoz.shared.track('smart_summary_agent_reference_removed', { referenced_summary_id });
    this.reference = undefined;
    this.showsReference = false;
    this.#keep();
    this.notifyListener();
  };

  readonly toggleReference = (): void => {
    this.showsReference = !this.showsReference;
    this.notifyListener();
  };

  // Saving

  readonly changeSaveTitle = (title: string | undefined): void => {
    this.saveTitle = title;
    this.notifyListener();
  };

  readonly save = async (): Promise<void> => {
    if (this.isSaving) return;
    const title = this.saveTitle?.trim();
    const complain = beginDeed('summary.common.createFailedRetry');
    if (!title) return complain(t('summary.create.titleRequired'), { tone: 'warning' });
    this.isSaving = true;
    this.notifyListener();
    let saved: SavedAgentSummary;
    try {
      saved = await createAgentSummary(
        createAgentTaskBody(title, {
          sessionId: this.#sessionId,
          requestId: this.#requestId,
          chats: this.sources.chats,
          quotedTaskId: this.reference?.task_id,
        }),
      );
    } catch (failure) {
      complain(this.#saveFailureText(failure));
      return;
    } finally {
      this.isSaving = false;
      this.notifyListener();
    }

    trackAgentSummaryQuality(saved, this.#setting());
    Zoz.shared.track('smart_summary_agent_saved', { message_count: this.messages.length });
    this.changeSaveTitle(undefined);
    this.startNewSession();
    if (!this.#kept.isWritten) this.#kept.forget();
    const task = { taskId: saved.task_id, channelId: '', text: 'summary.create.agentSummaryCreated' } as const;
    announceTask(task, this.#setting(), this.#isOpen);
  };

  #saveFailureText(failure: unknown): string {
    const code = failure instanceof SummaryFailure ? Number(failure.code) : undefined;
    const noSource: TextKey = `summary.create.${this.reference ? 'savedNoOriginRetry' : 'savedReferenceLostRetry'}`;
    if (code === NOTHING_TO_SAVE) return t('summary.create.noOutputToSave');
    return code === NO_SOURCE ? t(noSource) : failureText(failure, 'summary.common.createFailedRetry');
  }
}
