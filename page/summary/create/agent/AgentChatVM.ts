import { KeptInput } from '@/conversation/drafts/KeptInput';
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed, type Complain } from '@/framework/controls/deed';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { type TextKey, t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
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
import * as stored from '../../service/agentChatKeys';
import { createAgentSummary } from '../../service/calls/tasks';
import { SummaryFailure } from '../../service/httpClient';
import type { ChatCandidate, SavedAgentSummary, SummaryTaskReference } from '../../service/records';
import { trackAgentSummaryQuality } from '../../workbench/agentSummaryQuality';
import { announceTask, type CreationSetting } from '../announceTask';
import { createAgentTaskBody } from '../createBody';

const REPLY_FAILED = 'summary.common.createFailed';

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
  text: string;
  process?: AgentProcess;
  /** The earlier summary that the new one builds upon. */
  reference?: SummaryTaskReference;
  isPickingReference = false;
  showsReference = false;
  /** Of the summary that is about to be saved. */
  saveTitle?: string;
  isSaving = false;

  readonly #setting: () => CreationSetting;
  readonly #sources: { chats: readonly ChatCandidate[] };
  /** The space is that of the page, whichever the window shows when an answer comes. */
  readonly #place: stored.AgentChatPlace;
  readonly #history = new LatestAnswer();
  readonly #turns = new LatestAnswer();
  readonly #kept: KeptInput<string>;
  #sessionId = '';
  #requestId = '';
  #stream?: AgentStream;
  #isOpen = false;

  constructor(setting: () => CreationSetting, sources: { chats: readonly ChatCandidate[] }) {
    super();
    this.#setting = setting;
    this.#sources = sources;
    const { channel, derivedFromTask } = setting();
    this.#place = { spaceId: ZERuv.shared.currentSpaceId, chatId: channel?.channelID };
    this.#kept = new KeptInput('summary:agent', channel);
    this.text = this.#kept.read() ?? '';
    if (derivedFromTask) {
      stored.clearAgentChatSession(this.#place);
      stored.clearAgentChatRequestId(this.#place);
      this.#quote(derivedFromTask);
    } else {
      this.#sessionId = stored.readAgentChatSession(this.#place);
      this.#requestId = stored.readAgentChatRequestId(this.#place);
      this.reference = stored.readAgentChatReferenced(this.#place);
    }
  }

  override didMount(): void {
    this.#isOpen = true;
    if (this.#sessionId) this.#loadHistory(this.#sessionId);
  }

  override didUnMount(): void {
    this.#isOpen = false;
    this.#history.drop();
    this.#endTurn();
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

  /** Without its history a chat starts empty, and still goes on. */
  #loadHistory(sessionId: string): void {
    void this.#history.run(
      () => getAgentChatHistory(sessionId),
      ({ messages }) => {
        this.messages = messages;
        // What had gone out when the page was left is no draft any more.
        const lastSent = messages.findLast(({ role }) => role === 'user');
        if (lastSent?.content === this.text.trim()) this.type('');
        this.notifyListener();
      },
      () => {},
    );
  }

  readonly type = (text: string): void => {
    this.text = text;
    if (text) this.#kept.keep(text);
    else this.#kept.forget();
    this.notifyListener();
  };

  // A message and its reply

  readonly send = (): void => {
    if (!this.canSend) return;
    const request = this.#request(this.text.trim());
    Zoz.shared.track('smart_summary_agent_message_sent', { has_reference: this.reference !== undefined });
    this.#history.drop();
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
    const chats = this.#sources.chats.map(({ chat_id, chat_type, name, is_archived }) => ({
      chat_id,
      chat_type,
      name,
      ...(is_archived && { is_archived }),
    }));
    return {
      session_id: this.#sessionId || stored.genSessionId(),
      message,
      profile: this.reference ? 'summary_refine' : 'summary',
      request_id: stored.genRequestId(),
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
    this.#takeSession(session_id || request.session_id);
    this.#requestId = request.request_id;
    stored.writeAgentChatRequestId(this.#place, request.request_id);
    if (!this.text) this.#kept.forget();
    this.#endProcess(false);
  }

  #takeSession(sessionId: string): void {
    this.#sessionId = sessionId;
    stored.writeAgentChatSession(this.#place, sessionId);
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
    stored.clearAgentChatSession(this.#place);
    stored.clearAgentChatRequestId(this.#place);
    stored.clearAgentChatReferenced(this.#place);
    this.#history.drop();
    this.#endTurn();
    this.#sessionId = this.#requestId = '';
    this.messages = [];
    this.process = this.reference = undefined;
    this.isPickingReference = this.showsReference = false;
    if (this.#isOpen && !this.text) this.#kept.forget();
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
    stored.writeAgentChatReferenced(this.#place, this.reference);
  }

  readonly removeReference = (): void => {
    const referenced_summary_id = this.reference?.task_id;
    Zoz.shared.track('smart_summary_agent_reference_removed', { referenced_summary_id });
    stored.clearAgentChatReferenced(this.#place);
    this.reference = undefined;
    this.showsReference = false;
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
          chats: this.#sources.chats,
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
