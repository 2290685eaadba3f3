import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { findMailbox } from '../folderRoles';
import type { MailService } from '../gateway/mailService';
import type { AgentMailbox, Mailbox } from '../gateway/records';
import { getAgentMailboxContext, getAgentMailboxContextGap, subscribeAgentMailboxContext } from '../mailboxContext';
import { followMail } from '../mailEvents';
import { FolderVM } from './FolderVM';
import { StatePoll } from './StatePoll';

export interface RequestedFolder {
  role?: string;
  /** Counts more than the role, where there is a folder of that name. */
  name?: string;
}

/** The folders of the selected agent mailbox, and the one of them that is shown. */
export class WorkspaceVM extends FolderVM {
  /** The folders. */
  mailboxes: Mailbox[] = [];

  #requested: RequestedFolder;
  #poll?: StatePoll;
  #removals?: (() => void)[];

  constructor(requested: RequestedFolder, gateway?: typeof MailService) {
    super(gateway);
    this.#requested = requested;
  }

  get folder(): Mailbox | undefined {
    return this.mailboxes.find(({ name }) => name === this.selectedMailbox);
  }

  /** By its name and role, which show before the folders have come. */
  get heading(): Pick<Mailbox, 'name' | 'role'> {
    return this.folder ?? { name: '', ...this.#requested };
  }

  get loading(): boolean {
    return !this.#removals || this.loads.loading || this.#gap === 'awaited';
  }

  get failure() {
    return typeof this.#gap === 'object' ? { of: 'folders', error: this.#gap.error } : this.loads.failure;
  }

  /** What keeps the mailbox from being known. */
  get #gap() {
    return this.mailbox ? undefined : getAgentMailboxContextGap();
  }

  override didMount(): void {
    this.#removals = [
      followMail(this),
      subscribeAgentMailboxContext(() => this.#followContext()),
      subscribeBus('mail-open-sent', () => this.openFolder({ role: 'sent' })),
      subscribeBus('mail-open-drafts', () => this.openFolder({ role: 'drafts' })),
      subscribeBus('vz:nav-menu-activated', ({ menuId }) => {
        // The press has put a new list into the place of this one, unless a guard holds that.
        if (menuId === 'mail') queueMicrotask(() => this.#removals && this.refresh());
      }),
    ];
    this.#enterMailbox(getAgentMailboxContext()?.mailbox);
  }

  override didUnMount(): void {
    for (const remove of this.#removals ?? []) remove();
    this.#removals = undefined;
    this.#poll?.stop();
    this.loads.drop();
    this.mailbox = undefined;
  }

  readonly reload = (): void => this.#load(false);

  /** For the mail that is open too, and for the sidebar, which finds the mailbox. */
  readonly refresh = (): void => ZERuv.mittBus.emit('mail-refresh');

  override renew(): void {
    this.#load(!this.loads.loading);
  }

  /** From its beginning, also if it is in view: a search, a filter or a later page would hide what has just come. */
  openFolder(requested: RequestedFolder): void {
    this.#requested = requested;
    const folder = findMailbox(this.mailboxes, requested.role, requested.name);
    if (!folder) return;
    this.showFolder(folder.name);
    this.#enterFolder(folder);
  }

  /** Nothing happens to the list if it shows that folder already. */
  #enterFolder(folder: Mailbox | undefined): void {
    if (folder?.name !== this.selectedMailbox) this.showFolder(folder?.name ?? '');
    if (folder) ZERuv.mittBus.emit('mail-folder-shown', folder.name);
  }

  #followContext(): void {
    const mailbox = getAgentMailboxContext()?.mailbox;
    if (mailbox?.id === this.mailbox?.id) this.mailbox = mailbox;
    else this.#enterMailbox(mailbox);
    this.notifyListener();
  }

  #enterMailbox(mailbox: AgentMailbox | undefined): void {
    this.#poll?.stop();
    this.loads.drop();
    this.mailbox = mailbox;
    this.mailboxes = [];
    // A folder that is named needn't wait for the others.
    this.showFolder((mailbox && this.#requested.name) ?? '');
    if (!mailbox) return;
    this.#loadFolders(mailbox.id, false);
    const tell = () => ZERuv.mittBus.emit('mail-changed');
    this.#poll = new StatePoll(mailbox.id, { onChange: tell, onFallback: tell }, this.gateway.getState);
  }

  #load(silent: boolean): void {
    if (this.mailbox) this.#loadFolders(this.mailbox.id, silent);
    this.loadPage(silent);
  }

  #loadFolders(owner: string, silent: boolean): void {
    void this.loads.run('folders', {
      silent,
      request: () => this.gateway.listMailboxes(owner),
      onAnswer: (mailboxes) => {
        this.mailboxes = mailboxes;
        const { role, name } = this.#requested;
        this.#enterFolder(
          findMailbox(mailboxes, role, name) ?? this.folder ?? findMailbox(mailboxes, 'inbox') ?? mailboxes[0],
        );
      },
    });
  }
}
