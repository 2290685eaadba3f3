/*
 * Loads the agent mailboxes of a space and the folders of the selected one. The selection itself
 * lives in the shared mailbox context: an answer with mailboxes leads to a choice, the choice is
 * written to the context, and the change there brings the folders of a new owner. Loads are either
 * silent or shown to the user, and events from the bus, the window and the page start them again.
 */
import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { subscribePageActivation } from '@/framework/navigation/pageActivation';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { subscribeSpaceEntered } from '@/im/spaces/subscribeSpaceEntered';
import { hasKeptMail } from '../compose/keptTexts';
import { resolveAgentMailboxBotNames } from '../gateway/botNames';
import { MailService } from '../gateway/mailService';
import type { AgentMailbox, Mailbox } from '../gateway/records';
import {
  awaitAgentMailboxContext,
  failAgentMailboxContext,
  getAgentMailboxContext,
  readRememberedAgentMailbox,
  replaceAgentMailboxContext,
  subscribeAgentMailboxContext,
} from '../mailboxContext';
import { followMail } from '../mailEvents';
import { RefreshRequests } from '../refreshRequests';
import { watchWindowReturn } from './windowReturn';

const GATEWAY = {
  listMailboxes: MailService.listMailboxes,
  listAgentMailboxes: async () => resolveAgentMailboxBotNames(await MailService.listAgentMailboxes()),
};

/** The agent mailboxes of the current space and the folders of the selected one, which it chooses by itself at first. */
export class NavigationVM extends ProviderListener {
  agentMailboxes: AgentMailbox[] = [];
  /** The folders. */
  mailboxes: Mailbox[] = [];

  readonly #gateway: typeof GATEWAY;
  readonly #loads = new RefreshRequests<'agents' | 'folders'>(() => this.notifyListener());
  #spaceId = '';
  /** Whose folders are listed, or on their way. */
  #folderOwner?: string;
  /**
   * Undefined while not mounted, which counts as loading, so nobody takes the empty lists for an
   * answer.
   */
  #removals: (() => void)[] | undefined;

  constructor(gateway = GATEWAY) {
    super();
    this.#gateway = gateway;
  }

  get loading(): boolean {
    return !this.#removals || this.#loads.loading;
  }

  get failure() {
    return this.#loads.failure;
  }

  get selected(): AgentMailbox | undefined {
    const context = getAgentMailboxContext();
    // A context left from another space does not count as a selection here.
    return context?.spaceId === this.#spaceId ? context.mailbox : undefined;
  }

  override didMount(): void {
    this.#removals = [
      subscribeAgentMailboxContext(() => this.#followContext()),
      followMail(this),
      subscribeBus('mail-navigation-refresh', () => this.renew()),
      subscribeBus('vz:nav-menu-activated', ({ menuId }) => menuId === 'mail' && this.renew()),
      subscribeSpaceEntered(() => this.#enterSpace()),
      watchWindowReturn(() => this.renew()),
      subscribePageActivation('mail', () => this.failure && this.reload()),
    ];
    // Must be set before the load, since the selection is judged by it.
    this.#spaceId = ZERuv.shared.currentSpaceId;
    this.reload();
  }

  override didUnMount(): void {
    // The subscriptions end before the context is reset below, so #followContext does not react to
    // that reset.
    for (const remove of this.#removals ?? []) remove();
    this.#removals = undefined;
    this.#loads.drop();
    awaitAgentMailboxContext();
  }

  readonly reload = (): void => this.#load(false);

  /** For the mails beside it too. */
  readonly refresh = (): void => ZERuv.mittBus.emit('mail-refresh');

  override renew(): void {
    // Silent, unless a visible load is running. A silent one in its place would hide the loading
    // state and the failure that the user waits for.
    this.#load(!this.#loads.loading);
  }

  #enterSpace(): void {
    // Comes first, so that the old space's mailbox no longer counts as selected in the steps
    // below. The folders are cleared by #followContext, not here.
    this.#spaceId = ZERuv.shared.currentSpaceId;
    this.#loads.drop();
    this.agentMailboxes = [];
    awaitAgentMailboxContext();
    this.reload();
  }

  #load(silent: boolean): void {
    // With a mailbox selected the context is left alone, so it stays usable during a reload.
    if (!silent && !this.selected) awaitAgentMailboxContext();
    void this.#loads.run('agents', {
      silent,
      request: this.#gateway.listAgentMailboxes,
      onAnswer: (mailboxes) => {
        this.agentMailboxes = mailboxes;
        this.#choose();
      },
      // What is known stays in view, with the failure.
      onFailure: (error) => this.selected || failAgentMailboxContext(error),
    });
    // Does not wait for the mailboxes: the folders of the current selection are asked for at once.
    // If the answer leads to another mailbox, #followContext loads again.
    this.#loadFolders(silent);
    this.notifyListener();
  }

  /** Keeps the selected mailbox with its new record, or takes the user's last choice, which an expired session loses. */
  #choose(): void {
    const find = (id: string | undefined) => this.agentMailboxes.find((mailbox) => mailbox.id === id);
    // The first match wins. With "one" and "two" listed, nothing selected or remembered and an
    // unfinished mail in "two", the choice is "two"; without that mail it is "one".
    const mailbox =
      find(this.selected?.id) ??
      find(readRememberedAgentMailbox(this.#spaceId)) ??
      this.agentMailboxes.find(({ id }) => hasKeptMail(id)) ??
      this.agentMailboxes[0];
    // An empty list leaves no mailbox to choose and clears the context.
    replaceAgentMailboxContext(mailbox ? { spaceId: this.#spaceId, mailbox } : null);
  }

  #followContext(): void {
    // The context also changes when a mailbox merely gets a new record, such as another connection
    // state. The id is the same then, and the folders stay.
    if (this.selected?.id !== this.#folderOwner) {
      this.mailboxes = [];
      this.#loadFolders(false);
    }
    this.notifyListener();
  }

  #loadFolders(silent: boolean): void {
    const owner = this.selected?.id;
    // Noted before the request starts, so a further change of the context with the same id does
    // not ask for the folders twice.
    this.#folderOwner = owner;
    if (!owner) {
      // Otherwise a request still on its way could fill the list after its owner is gone.
      this.#loads.drop('folders');
      return;
    }
    void this.#loads.run('folders', {
      silent,
      request: () => this.#gateway.listMailboxes(owner),
      onAnswer: (mailboxes) => {
        this.mailboxes = mailboxes;
      },
    });
  }
}
