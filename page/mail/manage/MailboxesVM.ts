import { ZERuv } from '@/framework/app/ZERuv';
import { copyToClipboard } from '@/framework/clipboard/copyToClipboard';
import { beginDeed } from '@/framework/controls/deed';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { resolveAgentMailboxBotNames } from '../gateway/botNames';
import { getErrorMessage } from '../gateway/failures';
import { MailService } from '../gateway/mailService';
import type { AgentMailbox, OutboundMode } from '../gateway/records';
import { getAgentMailboxContext, replaceAgentMailboxContext } from '../mailboxContext';
import { watchWindowReturn } from '../sidebar/windowReturn';
import { isValidAgentMailboxLocalpart } from './localpart';

const COPIED_MARK_MS = 1200;

/** Each may run for one mailbox at a time. */
export type MailboxDeed = 'disconnect' | 'delete' | 'automate';

/** An error without a message of its own shows as "could not reach the mail service". */
interface Failure {
  error?: unknown;
}

/** The agent mailboxes of the current space, and what their owner does with them. */
export class MailboxesVM extends ProviderListener {
  mailboxes: AgentMailbox[] = [];
  /** How many the space may have; known after a load. */
  maxMailboxes?: number;
  /** The domain of new addresses. */
  domain = '';
  localpart = '';
  loading = true;
  creating = false;
  loadFailure?: Failure;
  actionFailure?: Failure;
  /** The mailbox whose address has just been copied. */
  copiedId = '';
  /** The mailbox for which the user is told how to connect an agent. */
  connecting?: AgentMailbox;

  readonly #gateway: typeof MailService;
  readonly #busyIds = new Map<MailboxDeed, string>();
  readonly #latestLoad = new LatestAnswer();
  #copiedTimer?: ReturnType<typeof setTimeout>;
  #stopWatching?: () => void;

  constructor(gateway = MailService) {
    super();
    this.#gateway = gateway;
  }

  get isFull(): boolean {
    return this.maxMailboxes !== undefined && this.mailboxes.length >= this.maxMailboxes;
  }

  get canCreate(): boolean {
    const isReady = !this.loading && this.maxMailboxes !== undefined && this.domain !== '';
    return isReady && !this.creating && !this.isFull && isValidAgentMailboxLocalpart(this.localpart);
  }

  isBusy(deed: MailboxDeed, { id }: AgentMailbox): boolean {
    return this.#busyIds.get(deed) === id;
  }

  override didMount(): void {
    void this.#load();
    // A bot's link opens in a window of its own, and what was agreed there shows here.
    this.#stopWatching = watchWindowReturn(() => this.renew());
  }

  override renew(): void {
    if (!this.loading) void this.#request(() => {});
  }

  override didUnMount(): void {
    this.#stopWatching?.();
    this.#stopWatching = undefined;
    this.#latestLoad.drop();
    clearTimeout(this.#copiedTimer);
  }

  readonly refresh = (): void => {
    void this.#load();
    ZERuv.mittBus.emit('mail-refresh');
  };

  readonly setLocalpart = (text: string): void => {
    this.localpart = text.toLowerCase();
    this.notifyListener();
  };

  readonly create = async (): Promise<void> => {
    if (!this.canCreate) return;
    this.creating = true;
    await this.#attempt(async () => {
      const { localpart } = this;
      const mailbox = await this.#gateway.createAgentMailbox(localpart.trim());
      this.mailboxes = [...this.mailboxes.filter(({ id }) => id !== mailbox.id), mailbox];
      if (this.localpart === localpart) this.localpart = '';
      this.connecting = mailbox;
    });
    this.creating = false;
    this.notifyListener();
  };

  /** Says how to connect an agent to the mailbox, or no longer. */
  showConnecting(mailbox: AgentMailbox | undefined): void {
    this.connecting = mailbox;
    this.notifyListener();
  }

  /** Answers whether it has worked. */
  async copy(text: string): Promise<boolean> {
    this.actionFailure = undefined;
    const isCopied = await copyToClipboard(text);
    if (!isCopied) this.actionFailure = {};
    this.notifyListener();
    return isCopied;
  }

  async copyAddress({ id, address }: AgentMailbox): Promise<void> {
    if (!(await this.copy(address))) return;
    clearTimeout(this.#copiedTimer);
    this.#markCopied(id);
    this.#copiedTimer = setTimeout(() => this.#markCopied(''), COPIED_MARK_MS);
  }

  disconnect(mailbox: AgentMailbox): Promise<void> {
    return this.#perform('disconnect', mailbox, async () => {
      await this.#gateway.revokeAgentMailboxBinding(mailbox.id);
      return { botId: undefined, botProfile: undefined, agentName: undefined, connectState: 'unconnected' };
    });
  }

  async setOutboundMode(mailbox: AgentMailbox, mode: OutboundMode): Promise<void> {
    if (mailbox.connectState !== 'connected') return;
    await this.#perform('automate', mailbox, async () => {
      const { outboundMode, autoReplyEnabled } = await this.#gateway.updateAgentMailboxAutomation(mailbox.id, mode);
      return { outboundMode, autoReplyEnabled };
    });
  }

  async delete(mailbox: AgentMailbox): Promise<void> {
    if (mailbox.deletable !== true) return;
    await this.#perform('delete', mailbox, async () => {
      await this.#gateway.deleteAgentMailbox(mailbox.id);
      return 'gone';
    });
  }

  /** The list that was there stays until the new one has come, and the typed name in any case. */
  #load(): Promise<void> {
    this.loading = true;
    this.loadFailure = undefined;
    this.notifyListener();
    return this.#request((error) => {
      Object.assign(this, { maxMailboxes: undefined, loadFailure: { error }, loading: false });
      this.notifyListener();
    });
  }

  #request(onFailure: (error: unknown) => void): Promise<void> {
    return this.#latestLoad.run(
      async () => {
        const view = await this.#gateway.getAgentMailboxRegistrationView();
        return { ...view, mailboxes: await resolveAgentMailboxBotNames(view.mailboxes) };
      },
      ({ mailboxes, maxMailboxes, addressDomain: domain }) => {
        Object.assign(this, { mailboxes, maxMailboxes, domain, loadFailure: undefined, loading: false });
        this.notifyListener();
      },
      onFailure,
    );
  }

  /** Answers with the fields that the deed has changed. Another of the same kind is ignored meanwhile. */
  async #perform(
    deed: MailboxDeed,
    { id }: AgentMailbox,
    request: () => Promise<Partial<AgentMailbox> | 'gone'>,
  ): Promise<void> {
    if (this.#busyIds.has(deed)) return;
    this.#busyIds.set(deed, id);
    const spaceId = ZERuv.shared.currentSpaceId;
    await this.#attempt(async () => {
      const change = await request();
      this.mailboxes = this.mailboxes.flatMap((mailbox) => {
        if (mailbox.id !== id) return mailbox;
        return change === 'gone' ? [] : { ...mailbox, ...change };
      });
      this.#updateContext(spaceId, id);
    });
    this.#busyIds.delete(deed);
    this.notifyListener();
  }

  /** The rest of the mail menu follows at once. The user may have gone to another space since the deed began. */
  #updateContext(spaceId: string, id: string): void {
    const context = getAgentMailboxContext();
    const concernsContext = context?.spaceId === spaceId && context.mailbox.id === id;
    if (!concernsContext || spaceId !== ZERuv.shared.currentSpaceId) return;
    const mailbox = this.mailboxes.find((each) => each.id === id) ?? this.mailboxes[0];
    replaceAgentMailboxContext(mailbox ? { spaceId, mailbox } : null);
  }

  async #attempt(deed: () => Promise<void>): Promise<void> {
    this.actionFailure = undefined;
    this.notifyListener();
    const complain = beginDeed('mail.error.fallback', 'mailboxes');
    try {
      await deed();
      // A list that is on its way may be from before.
      if (this.loading) void this.#load();
      else this.#latestLoad.drop();
      ZERuv.mittBus.emit('mail-changed');
    } catch (error) {
      this.actionFailure = { error };
      // Who has left the page would take it for done, though the agent still has its access.
      if (!this.#stopWatching) complain(getErrorMessage(error, ''));
    }
  }

  #markCopied(id: string): void {
    this.copiedId = id;
    this.notifyListener();
  }
}
