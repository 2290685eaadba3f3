import { Zoz } from '@/framework/analytics/zoz';
import { bus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { cutText } from '@/framework/format/cutText';
import { closeWork, type UnfinishedWork } from '@/framework/leaving/places';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { type CreationSetting, originProperties } from '../../create/announceTask';
import { sendSummaryEvent } from '../../events';
import { markAgentSummaryNotificationEligible } from '../../port/agentEligibility';
import { channelToChatCandidate } from '../../port/chatCandidate';
import type { SummaryMessagingPort } from '../../service/messaging';
import { deriveSummaryTitle, SUMMARY_TITLE_MAX_LENGTH } from '../../service/requestTexts';
import { createTopicTracker } from '../../service/typedTopic';
import { trackAgentSummaryQuality } from '../agentSummaryQuality';
import { canSaveCurrentPreview } from '../model/artifacts';
import { hasAcceptedTurn, hasUnsentScope } from '../model/model';
import { SummaryWorkbenchController } from '../model/SummaryWorkbenchController';
import {
  canGenerateFromScope,
  countDaysAnew,
  EMPTY_SCOPE,
  initialScopeFor,
  participantSourceKey,
} from '../model/scope';
import type { SummaryWorkspaceApiError } from '../protocol/errors';
import type {
  SummaryWorkbenchContextItem,
  SummaryWorkbenchMessage,
  SummaryWorkbenchResponse,
  SummaryWorkbenchScope,
} from '../protocol/records';
import type { SummaryWorkspaceAction } from '../protocol/wireRecords';
import { ConversationMemory } from './conversationMemory';
import { ParticipantCandidates } from './ParticipantCandidates';
import { ReferencedSummary } from './ReferencedSummary';
import { ScopeEditor } from './ScopeEditor';

export interface WorkbenchSetting
  extends Pick<CreationSetting, 'channel' | 'derivedFromTask'>,
    Required<Pick<CreationSetting, 'source'>> {
  spaceId: string;
  /** The service offers a team summary without a conversation before it. */
  directTeamWorkflow: boolean;
  onOpenTask(taskId: number): void;
}

/** The page around one conversation: what is typed, what may be sent, and what becomes of a finished summary. */
export class WorkbenchVM extends ProviderListener implements UnfinishedWork {
  readonly name = 'summary.workbench.unsavedDraft';
  /** Unless a summary is refined, the conversation comes back with the page, and ends only with a new one. */
  readonly outlives: 'page' | undefined;
  readonly controller: SummaryWorkbenchController;
  readonly scopeEditor: ScopeEditor;
  readonly reference: ReferencedSummary;
  readonly candidates: ParticipantCandidates;

  text: string;
  /** Grows each time that the composer is to take the focus. */
  focusRequests = 0;
  /** Of the preview that is being saved. */
  saveTitle?: string;
  /** Grows with each new session. */
  session = 0;

  readonly #setting: WorkbenchSetting;
  readonly #memory: ConversationMemory;
  readonly #announced = new Set<number>();
  readonly #trackTyping = createTopicTracker();
  /** As it was last kept. */
  #scope: SummaryWorkbenchScope;
  #stopConfig?: () => void;
  /** The page has closed. What was under way goes on, but the next page may keep something else by now. */
  #hasClosed = false;

  constructor(setting: WorkbenchSetting, messaging: SummaryMessagingPort) {
    super();
    const { spaceId, channel, derivedFromTask } = setting;
    this.#setting = setting;
    this.outlives = derivedFromTask ? undefined : 'page';
    const { uid } = messaging.getCurrentUser();
    this.#memory = new ConversationMemory({ uid, spaceId, channel, refinedTaskId: derivedFromTask?.task_id });
    this.text = this.#memory.text;

    this.controller = new SummaryWorkbenchController({
      spaceId,
      scope: initialScopeFor(channel && channelToChatCandidate(channel), derivedFromTask?.task_id),
      sessionId: this.#memory.sessionId,
      onSessionIdChange: (id) => {
        if (!this.#hasClosed) this.#memory.keepSession(id);
      },
      onAnswered: (question, answer) => {
        if (this.#isInComposer(question)) this.setText('');
        this.#announceStartedTask(answer);
      },
    });
    this.reference = new ReferencedSummary(derivedFromTask);
    this.candidates = new ParticipantCandidates(spaceId, messaging);
    this.scopeEditor = new ScopeEditor(this);
    this.#scope = this.controller.model.scope;
    this.candidates.follow(this.#scope);
    for (const part of [this.controller, this.reference, this.candidates, this.scopeEditor])
      part.addListener(this.#follow);
    if (!this.controller.awaitsHistory) this.#chooseAgain();
  }

  override didMount(): void {
    this.#hasClosed = false;
    this.#stopConfig = ZERuv.remoteConfig.addConfigChangeListener(() => this.notifyListener());
    void this.resume();
  }

  /** Goes on with the earlier conversation of this place, if there is one. */
  readonly resume = async (): Promise<void> => {
    await this.controller.start();
    if (this.controller.awaitsHistory) return;
    // What had gone out when the page was left is no draft any more.
    const lastSent = this.controller.model.messages.findLast(({ role }) => role === 'user');
    if (lastSent && this.#isInComposer(lastSent.content)) this.setText('');
    else this.#chooseAgain();
  };

  #isInComposer(sent: string): boolean {
    return sent === this.text.trim() || this.scopeEditor.holdsTemplateText;
  }

  /** What the page was left with comes back with its text, or the summary would read more than the user wants. */
  #chooseAgain(): void {
    const { scope, scopeVersion = Number.POSITIVE_INFINITY } = this.#memory;
    const { derivedFromTask } = this.#setting;
    // It has gone out without a word, and the agent may have changed it since.
    const isSent = !this.text && this.controller.model.messages.some((message) => message.scopeVersion >= scopeVersion);
    if (!scope || isSent) return;
    const referencedTaskIds = derivedFromTask ? [derivedFromTask.task_id] : scope.referencedTaskIds;
    this.controller.updateScope({ ...scope, referencedTaskIds });
  }

  override renew(): void {
    if (!this.controller.awaitsHistory) void this.controller.renew();
    else if (!this.isBusy) void this.resume();
    if (this.candidates.status === 'failed') this.candidates.load();
  }

  override didUnMount(): void {
    this.#hasClosed = true;
    this.#stopConfig?.();
    this.#trackTyping.cancel();
    for (const part of [this.controller, this.reference, this.candidates, this.scopeEditor]) part.stop();
  }

  readonly #follow = (): void => {
    if (this.#hasClosed) return;
    const { scope } = this.controller.model;
    if (scope !== this.#scope) {
      this.#scope = scope;
      this.#keep();
    }
    this.reference.follow(scope.referencedTaskIds[0]);
    this.candidates.follow(scope);
    if (this.candidates.status === 'ready') this.scopeEditor.removeStrangers(this.candidates.people.members);
    this.notifyListener();
  };

  // What the page shows

  get isBusy(): boolean {
    return this.controller.activity !== undefined;
  }

  /** From then on the template stays, and only words go out. */
  get hasStarted(): boolean {
    return this.controller.isAnswering || hasAcceptedTurn(this.controller.model);
  }

  get hasTypedText(): boolean {
    return this.text.trim() !== '' && !this.scopeEditor.holdsTemplateText;
  }

  /** The choice of sources says enough for a first message without a word. */
  get canGenerate(): boolean {
    return !this.hasTypedText && !this.hasStarted && canGenerateFromScope(this.controller.model.scope);
  }

  get canChooseDocuments(): boolean {
    const { docsOn, docsSearchOn } = ZERuv.remoteConfig;
    return docsOn && docsSearchOn;
  }

  get contextKinds(): SummaryWorkbenchContextItem['kind'][] {
    const documents = this.canChooseDocuments ? (['document'] as const) : [];
    const coversDocuments = this.controller.model.scope.documents.length > 0;
    return coversDocuments ? ['chat', ...documents] : ['chat', ...documents, 'participant', 'time_range'];
  }

  get canSend(): boolean {
    const { participants } = this.controller.model.scope;
    const knowsParticipants = participants.length === 0 || this.candidates.status === 'ready';
    return !this.isBusy && knowsParticipants && (this.hasTypedText || this.canGenerate);
  }

  get notice(): string | undefined {
    const { failure, model } = this.controller;
    if (failure) return workbenchFailureText(failure);
    if (model.scope.participants.length === 0) return undefined;
    if (!participantSourceKey(model.scope)) {
      return t('summary.workbench.notice.participantsUnsupportedForSelectedChats');
    }
    const hasFailed = this.candidates.status === 'failed';
    return hasFailed ? t('summary.workbench.notice.participantCandidatesLoadFailed') : undefined;
  }

  // Writing and sending

  /** What the user types. Emptying the composer of a template's text takes the template back. */
  readonly type = (text: string): void => {
    const { scope } = this.controller.model;
    const dropsTemplate = text.trim() === '' && !this.hasStarted && this.scopeEditor.holdsTemplateText;
    this.controller.clearFailure();
    this.setText(text);
    if (dropsTemplate) this.controller.updateScope({ ...scope, template: null });
    this.#trackTyping(text);
  };

  setText(text: string): void {
    this.text = text;
    this.#keep();
    this.notifyListener();
  }

  #keep(): void {
    if (this.#hasClosed) return;
    const { text } = this;
    const { model } = this.controller;
    this.#memory.keep(text, text || hasUnsentScope(model) ? model : undefined);
  }

  readonly focusComposer = (): void => {
    this.focusRequests++;
    this.notifyListener();
  };

  readonly send = async (): Promise<void> => {
    const { controller, hasTypedText, hasStarted } = this;
    const { documents } = controller.model.scope;
    const complain = beginDeed('summary.create.documentSourceUnavailable');
    if (documents.length > 0 && !this.canChooseDocuments) return complain(undefined, { tone: 'warning' });
    if (!this.canSend) return;
    // The page may have been open since yesterday.
    if (hasUnsentScope(controller.model)) controller.updateScope(countDaysAnew(controller.model.scope, EMPTY_SCOPE));
    const { scope } = controller.model;
    this.#trackTyping.cancel();
    const isTeam = scope.participants.length > 0;
    const text = hasTypedText ? this.text.trim() : t(`summary.workbench.intent.${isTeam ? 'team' : 'personal'}`);
    const startsTeam = this.#setting.directTeamWorkflow && !hasStarted && isTeam;
    const response = await this.#runTurn(() =>
      controller.send(text, {
        origin: hasTypedText ? 'user' : 'system_intent',
        action: startsTeam ? 'start_team_workflow' : 'chat',
      }),
    );
    if (!response) return;
    Zoz.shared.track('smart_summary_agent_message_sent', { has_reference: scope.referencedTaskIds.length > 0 });
    this.#announceStartedTask(response.message);
  };

  /** Takes the text out of the composer, and puts it back unless the agent has answered. A reload finds it, too. */
  async #runTurn(
    start: () => Promise<SummaryWorkbenchResponse | undefined>,
  ): Promise<SummaryWorkbenchResponse | undefined> {
    const { text } = this;
    const turn = start();
    this.text = '';
    // The pressed button goes, or is disabled meanwhile.
    this.focusComposer();
    const response = await turn;
    const isAccepted = response !== undefined && response.message.resultType !== 'error';
    this.setText(isAccepted ? this.text : this.text || text);
    return isAccepted ? response : undefined;
  }

  /**
   * A draft that can be saved, or is being written. What a team is asked for goes on without the page. While a draft is
   * being saved it counts, too: the service may refuse it, and here nothing would bring it back.
   */
  isUnfinished(): boolean {
    const { activity, model } = this.controller;
    return canSaveCurrentPreview(model) || (activity === 'sending' && model.scope.participants.length === 0);
  }

  readonly startNewSession = (): void => closeWork(this, this.#startAnew);

  readonly #startAnew = (): void => {
    this.#trackTyping.cancel();
    // The scope of a conversation that hasn't arrived is unknown, but not what was chosen for the text.
    if (this.controller.awaitsHistory) this.#chooseAgain();
    const { hasTypedText, controller } = this;
    const { scope } = controller.model;
    controller.reset();
    this.session++;
    this.scopeEditor.close();
    // A text stays, and so does what was chosen for it.
    if (hasTypedText) {
      controller.updateScope(scope);
    } else {
      this.setText('');
      this.reference.reset(this.#setting.derivedFromTask);
    }
    this.focusComposer();
  };

  // What becomes of an answer

  readonly act = (action: SummaryWorkspaceAction): void => {
    const { workflow } = this.controller.model;
    if (action === 'continue_chat') this.focusComposer();
    else if (action === 'save_preview') this.#openSaveDialog();
    else if (action === 'confirm_workflow') void this.#confirm();
    else if (workflow) this.#setting.onOpenTask(workflow.taskId);
  };

  async #confirm(): Promise<void> {
    const complain = beginDeed('summary.common.createFailedRetry');
    const turn = this.controller.confirmWorkflow();
    // The pressed button goes.
    this.focusComposer();
    const response = await turn;
    if (response) this.#announceStartedTask(response.message);
    else if (this.#hasClosed) complain();
  }

  #openSaveDialog(): void {
    this.controller.clearFailure();
    const content = this.controller.model.currentPreview?.content ?? '';
    this.changeSaveTitle(cutText(deriveSummaryTitle(content), SUMMARY_TITLE_MAX_LENGTH));
  }

  readonly changeSaveTitle = (title: string | undefined): void => {
    this.saveTitle = title;
    this.notifyListener();
  };

  readonly closeSaveDialog = (): void => {
    this.controller.clearFailure();
    this.changeSaveTitle(undefined);
  };

  readonly save = async (): Promise<void> => {
    const title = this.saveTitle?.trim();
    const complain = beginDeed('summary.common.createFailedRetry');
    if (!title) return complain(t('summary.create.titleRequired'), { tone: 'warning' });
    const saved = await this.controller.savePreview(title);
    if (!saved) {
      // An open dialog says why.
      if (this.#hasClosed) complain();
      return;
    }
    const isAwaited = this.saveTitle !== undefined && !this.#hasClosed;
    this.changeSaveTitle(undefined);
    trackAgentSummaryQuality(saved, this.#setting);
    toast.success(t('summary.create.agentSummaryCreated'));
    this.#announce(saved.task_id, 'agent');
    // Whoever has closed the dialog meanwhile stays where they are.
    if (isAwaited) this.#setting.onOpenTask(saved.task_id);
  };

  #announceStartedTask({ artifact }: SummaryWorkbenchMessage): void {
    if (artifact && 'taskId' in artifact) this.#announce(artifact.taskId, 'normal');
  }

  /** Lets the lists and the chat's button know, once for each task. */
  #announce(taskId: number, mode: 'agent' | 'normal'): void {
    if (this.#announced.has(taskId)) return;
    this.#announced.add(taskId);
    markAgentSummaryNotificationEligible(taskId);

    const { channel } = this.#setting;
    const { scope, messages } = this.controller.model;
    const chatIds = scope.selectedChannels.map(({ chatId }) => chatId);
    if (mode === 'agent') Zoz.shared.track('smart_summary_agent_saved', { message_count: messages.length });
    else {
      Zoz.shared.track('smart_summary_started', {
        ...originProperties(this.#setting),
        trigger_mode: mode,
        mode,
        channel_count: chatIds.length,
        channel_ids: chatIds.join(','),
        participant_count: scope.participants.length,
        ...(scope.template && { template_source: scope.template.isCustom ? 'custom' : 'preset' }),
      });
    }
    sendSummaryEvent('chat-summary-created', { taskId, channelId: channel?.channelID ?? chatIds[0] ?? '' });
    bus.emit('summary-list-refresh-requested');
  }
}

/** A failure of the service or the connection has a text of the page, and a refusal its own. */
function workbenchFailureText({ httpStatus = 0, kind, message }: SummaryWorkspaceApiError): string {
  if (httpStatus >= 500) return t('summary.workbench.errors.serviceUnavailable');
  if (kind === 'protocol') return t('summary.workbench.errors.protocol');
  if (kind === 'transport') return t('summary.workbench.errors.network');
  return message || t('summary.common.operationFailed');
}
