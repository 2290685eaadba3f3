import { quickMuteStore } from '@/base/quickMute/quickMuteStore';
import { UserService } from '@/contacts/profile/userService';
import { ZERuv } from '@/framework/app/ZERuv';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { isPathSegment } from '@/framework/rest/apiPath';
import type { TextKey } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { isRetryable } from '@/im/services/insist';
import { SpaceService } from '@/im/spaces/spaceService';
import { resolveBotDisplayName } from '../gateway/botNames';
import { MailService } from '../gateway/mailService';
import type { AgentAuthorization, AgentAuthorizationRequest, AgentMailbox, OutboundMode } from '../gateway/records';
import { watchWindowReturn } from '../sidebar/windowReturn';
import {
  type AuthorizationPhase,
  authorizationPhase,
  authorizationPollIntervalMs,
  isAuthorizationExpired,
  isMailAuthorizationAuthenticationError,
} from './authorizationRules';
import {
  claimMailAuthorizationRecoveryAttempt,
  clearMailAuthorizationRecoveryAttempt,
  resolveMailAuthorization,
  stripMailAuthorizeCodeFromUrl,
} from './linkRecovery';

const MAX_POLL_RETRIES = 3;

const KEEPING_LOGIN = { suppressAuthExpiredLogout: true };

const SERVICES = {
  getAgentAuthorization: MailService.getAgentAuthorization,
  approveAgentAuthorization: MailService.approveAgentAuthorization,
  getMySpaces: () => SpaceService.shared.getMySpaces(KEEPING_LOGIN),
  getUserProfile: (uid: string): Promise<unknown> => UserService.getUserProfile(uid, '', KEEPING_LOGIN),
  serverNow: () => quickMuteStore.serverNow(),
  /** Settles when the service's time is known, or can't be. */
  measureTime: (): Promise<unknown> => quickMuteStore.getState(),
};

interface Failure {
  fallback: TextKey;
  error?: unknown;
}

/** A bot's request for an agent mailbox, from its link to the finished connection. */
export class AuthorizationVM extends ProviderListener {
  phase: AuthorizationPhase = 'approval';
  loading = true;
  approving = false;
  failure?: Failure;
  /** As the gateway last told it. */
  request?: AgentAuthorizationRequest;
  /** Those from which the user may choose. */
  mailboxes: AgentMailbox[] = [];
  selectedId = '';
  outboundMode: OutboundMode = 'automatic_send';
  botName = '';
  /** The names of the two spaces, or their ids until they are known. */
  targetSpace: string;
  currentSpace: string;
  /** The user knows that the link is for another space than the one they are in. */
  hasConfirmedSpace = false;

  /** The mailbox that the link asks for, if it names one. */
  readonly linkAddress: string;
  readonly #code: string;
  readonly #spaceId: string;
  readonly #onSessionExpired?: () => void;
  readonly #services: typeof SERVICES;
  readonly #latestLoad = new LatestAnswer();
  #approvedId = '';
  #pollTimer?: ReturnType<typeof setTimeout>;
  #failedPolls = 0;
  #isMounted = false;
  #stopWatching?: () => void;
  #isResolved = false;
  #isRecovering = false;

  constructor(search: string, onSessionExpired?: () => void, services = SERVICES) {
    super();
    const [code = '', mailbox = '', spaceId = ''] = ['code', 'mailbox', 'space_id'].map((name) =>
      new URLSearchParams(search).get(name)?.trim(),
    );
    this.#code = code;
    this.linkAddress = mailbox;
    this.#spaceId = spaceId;
    this.#onSessionExpired = onSessionExpired;
    this.#services = services;
    this.targetSpace = spaceId;
    this.currentSpace = ZERuv.shared.currentSpaceId;
  }

  /** Known only when it was approved here, or when the link names it. */
  get connectedAddress(): string | undefined {
    const id = this.#approvedId || (this.linkAddress && this.selectedId);
    return this.mailboxes.find((mailbox) => mailbox.id === id)?.address;
  }

  get isForOtherSpace(): boolean {
    const { currentSpaceId } = ZERuv.shared;
    return currentSpaceId !== '' && this.#spaceId !== '' && currentSpaceId !== this.#spaceId;
  }

  get canApprove(): boolean {
    const isAgreed = !this.isForOtherSpace || this.hasConfirmedSpace;
    return !this.loading && !this.approving && this.selectedId !== '' && isAgreed;
  }

  override didMount(): void {
    this.#isMounted = true;
    stripMailAuthorizeCodeFromUrl();
    void this.#loadSpaceNames();
    void this.#load();
    this.#stopWatching = watchWindowReturn(() => this.renew());
  }

  /** Until there is a mailbox to choose, which the user may have made in another window. */
  override renew(): void {
    const isWaiting = this.phase === 'approval' && !this.selectedId && !this.#isResolved;
    if (isWaiting && !this.loading) void this.#load();
  }

  override didUnMount(): void {
    this.#isMounted = false;
    this.#stopWatching?.();
    this.#latestLoad.drop();
    clearTimeout(this.#pollTimer);
    // In development the page mounts twice, and the second time still needs the link.
    queueMicrotask(() => {
      if (!this.#isMounted && !this.#isRecovering) this.#resolve();
    });
  }

  choose(choice: Partial<Pick<AuthorizationVM, 'selectedId' | 'outboundMode' | 'hasConfirmedSpace'>>): void {
    Object.assign(this, choice);
    this.notifyListener();
  }

  readonly approve = async (): Promise<void> => {
    if (!this.canApprove) return;
    const { selectedId, outboundMode } = this;
    this.approving = true;
    this.failure = undefined;
    this.notifyListener();
    try {
      const { approveAgentAuthorization } = this.#services;
      const answer = await approveAgentAuthorization(this.#code, selectedId, outboundMode, this.#spaceId);
      if (answer.approved && answer.mailboxId === selectedId && answer.outboundMode === outboundMode) {
        this.#approvedId = selectedId;
        this.#enter('connecting');
      } else {
        this.#end('mail.authorization.approvalMismatch');
      }
    } catch (error) {
      if (!this.#recover(error)) this.#end('mail.authorization.approveFailed', error);
    }
    this.approving = false;
    this.notifyListener();
  };

  async #load(): Promise<void> {
    if (!this.#spaceId) this.#end('mail.authorization.missingSpace');
    else if (!isPathSegment(this.#code)) this.#end('mail.authorization.invalidCode');
    else {
      await this.#ask(
        (authorization) => this.#show(authorization),
        // What another look has found stays, though this one has failed.
        (error) => (this.request && isRetryable(error)) || this.#end('mail.authorization.loadFailed', error),
      );
    }
  }

  #show({ request, mailboxes }: AgentAuthorization): void {
    const wanted = this.linkAddress.toLowerCase();
    this.mailboxes = mailboxes.filter(({ address }) => !wanted || address.toLowerCase() === wanted);
    this.selectedId = this.mailboxes[0]?.id ?? '';
    this.botName ||= request.botId;
    void this.#loadBotName(request);
    const phase = authorizationPhase(request.status);
    const isMissing = phase === 'approval' && wanted && !this.selectedId;
    this.failure = isMissing ? { fallback: 'mail.authorization.targetNotFound' } : undefined;
    this.#enter(phase);
  }

  /** Waits for the bot to pick up its access. */
  #planPoll(): void {
    clearTimeout(this.#pollTimer);
    if (!this.#isMounted) return;
    this.#pollTimer = setTimeout(() => void this.#poll(), authorizationPollIntervalMs(this.request));
  }

  async #poll(): Promise<void> {
    if (this.request && this.#isOver(this.request)) {
      this.#fail('mail.authorization.expired');
      return;
    }
    await this.#ask(
      ({ request }) => {
        this.#failedPolls = 0;
        const phase = authorizationPhase(request.status);
        this.#enter(phase === 'approval' ? 'connecting' : phase);
      },
      (error) => {
        if (isRetryable(error) && this.#failedPolls++ < MAX_POLL_RETRIES) this.#planPoll();
        else this.#fail('mail.authorization.connectionFailed', error);
      },
    );
  }

  /** One look at the request. What concerns every look alike is dealt with here. */
  async #ask(onAnswer: (answer: AgentAuthorization) => void, onFailure: (error: unknown) => void): Promise<void> {
    await this.#latestLoad.run(
      async () => {
        const answer = await this.#services.getAgentAuthorization(this.#code, this.#spaceId);
        // It may only seem so, by a clock that is ahead.
        if (this.#isOver(answer.request)) await this.#services.measureTime();
        return answer;
      },
      (answer) => {
        clearMailAuthorizationRecoveryAttempt(this.#code);
        this.request = answer.request;
        if (this.#isOver(answer.request)) this.#fail('mail.authorization.expired');
        else onAnswer(answer);
      },
      (error) => this.#recover(error) || onFailure(error),
    );
  }

  #isOver(request: AgentAuthorizationRequest): boolean {
    return isAuthorizationExpired(request, this.#services.serverNow());
  }

  #enter(phase: AuthorizationPhase): void {
    this.phase = phase;
    this.loading = false;
    if (phase === 'connecting') this.#planPoll();
    else if (phase === 'connected') this.#resolve();
    else if (phase === 'failed') this.#end('mail.authorization.connectionFailed');
    this.notifyListener();
  }

  #fail(fallback: TextKey, error?: unknown): void {
    this.phase = 'failed';
    this.#end(fallback, error);
  }

  /** Nothing will come of the link any more, unless the failure may pass: then the user, or a reload, tries again. */
  #end(fallback: TextKey, error?: unknown): void {
    this.failure = { fallback, error };
    this.loading = false;
    if (error === undefined || !isRetryable(error)) this.#resolve();
    this.notifyListener();
  }

  #resolve(): void {
    if (this.#isResolved) return;
    this.#isResolved = true;
    resolveMailAuthorization();
  }

  /** Leads through a new sign-in and back to the link, when it is the login that has ended. */
  #recover(error: unknown): boolean {
    if (!this.#onSessionExpired || !isMailAuthorizationAuthenticationError(error)) return false;
    if (this.#isRecovering) return true;
    if (!claimMailAuthorizationRecoveryAttempt(this.#code)) return false;
    this.#isRecovering = true;
    this.#onSessionExpired();
    return true;
  }

  async #loadSpaceNames(): Promise<void> {
    if (!this.#spaceId) return;
    const spaces = await this.#services.getMySpaces().catch(() => []);
    const nameOf = (id: string) => spaces.find(({ space_id }) => space_id === id)?.name.trim() || id;
    this.targetSpace = nameOf(this.#spaceId);
    this.currentSpace = nameOf(ZERuv.shared.currentSpaceId);
    this.notifyListener();
  }

  async #loadBotName({ botId, botProfile }: AgentAuthorizationRequest): Promise<void> {
    this.botName = await resolveBotDisplayName(botId, botProfile || botId, this.#services.getUserProfile);
    this.notifyListener();
  }
}
