import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { findMailbox } from '../folderRoles';
import { FLAGGED, hasKeyword, SEEN } from '../format';
import { MailService } from '../gateway/mailService';
import type { AgentMailbox, Mailbox, MailMessage, MailMessagePage } from '../gateway/records';
import { getAgentMailboxContext, getAgentMailboxContextGap, subscribeAgentMailboxContext } from '../mailboxContext';
import { FreshMarks, type Mark, withMark } from '../marks';
import { RefreshRequests } from '../refreshRequests';
import { StatePoll } from './StatePoll';

const PAGE_SIZE = 30;
const SEARCH_PAUSE_MS = 250;

export interface RequestedFolder {
  role?: string;
  /** Counts more than the role, where there is a folder of that name. */
  name?: string;
}

interface Failure {
  /** After a failed change the list stays in view. */
  of: 'folders' | 'messages' | 'change';
  error: unknown;
}

/** One folder of the selected agent mailbox, page by page, and the mail that is selected in it. */
export class WorkspaceVM extends ProviderListener {
  /** The folders. */
  mailboxes: Mailbox[] = [];
  /** The name of the folder that is shown. */
  selectedMailbox = '';
  selectedMessageId = '';
  messages: MailMessage[] = [];
  /** On all pages. */
  total = 0;
  page = 1;
  search = '';
  unreadOnly = false;
  readonly starringMessageIds = new Set<string>();

  readonly #gateway: typeof MailService;
  readonly #loads = new RefreshRequests<'folders' | 'page'>();
  readonly #freshMarks = new FreshMarks();
  #failure?: Failure;
  #requested: RequestedFolder;
  #mailbox?: AgentMailbox;
  /** Gone, though the gateway may still list it. */
  #removedMessageId = '';
  #pageNumber = 0;
  #pageRequest?: AbortController;
  #poll?: StatePoll;
  #removals?: (() => void)[];

  constructor(requested: RequestedFolder, gateway = MailService) {
    super();
    this.#requested = requested;
    this.#gateway = gateway;
  }

  get mailbox(): AgentMailbox | undefined {
    return this.#mailbox;
  }

  get folder(): Mailbox | undefined {
    return this.mailboxes.find(({ name }) => name === this.selectedMailbox);
  }

  /** By its name and role, which show before the folders have come. */
  get heading(): Pick<Mailbox, 'name' | 'role'> {
    return this.folder ?? { name: '', ...this.#requested };
  }

  get pageCount(): number {
    return Math.max(1, Math.ceil(this.total / PAGE_SIZE));
  }

  get loading(): boolean {
    return !this.#removals || this.#loads.loading || this.#gap === 'awaited';
  }

  get failure(): Failure | undefined {
    return typeof this.#gap === 'object' ? { of: 'folders', error: this.#gap.error } : this.#failure;
  }

  /** What keeps the mailbox from being known. */
  get #gap() {
    return this.#mailbox ? undefined : getAgentMailboxContextGap();
  }

  override didMount(): void {
    this.#removals = [
      subscribeAgentMailboxContext(() => this.#followContext()),
      subscribeBus('mail-refresh', this.reload),
      subscribeBus('mail-open-sent', () => this.openFolder({ role: 'sent' })),
      subscribeBus('mail-open-drafts', () => this.openFolder({ role: 'drafts' })),
      subscribeBus('vz:nav-menu-activated', ({ menuId }) => {
        // The press has put a new list into the place of this one, unless a guard holds that.
        if (menuId === 'mail') queueMicrotask(() => this.#removals && this.reload());
      }),
    ];
    this.#enterMailbox(getAgentMailboxContext()?.mailbox);
  }

  override didUnMount(): void {
    for (const remove of this.#removals ?? []) remove();
    this.#removals = undefined;
    this.#leaveMailbox();
  }

  readonly reload = (): void => this.#load(false);

  /** For the mail that is open too, and for the sidebar, which finds the mailbox. */
  readonly refresh = (): void => ZERuv.mittBus.emit('mail-refresh');

  override renew(): void {
    this.#load(!this.#loads.loading);
  }

  readonly setSearch = (search: string): void => this.#ask({ search, page: 1 });

  readonly setUnreadOnly = (unreadOnly: boolean): void => this.#ask({ unreadOnly, selectedMessageId: '', page: 1 });

  readonly setPage = (page: number): void => this.#ask({ page: Math.max(1, page) });

  readonly selectMessage = (id: string): void => {
    this.selectedMessageId = id;
    this.notifyListener();
  };

  openFolder(requested: RequestedFolder): void {
    this.#requested = requested;
    const folder = findMailbox(this.mailboxes, requested.role, requested.name);
    if (!folder || folder.name === this.selectedMailbox) return;
    // They were meant for the folder before, and could hide the mail that the user is led to.
    this.search = '';
    this.unreadOnly = false;
    this.#selectMailbox(folder.name);
  }

  /** The mail has been deleted or moved. The next one takes its place at once, before the gateway's list has come. */
  removeMessage(id: string): void {
    this.#removedMessageId = id;
    this.messages = this.messages.filter((message) => message.id !== id);
    this.total = Math.max(0, this.total - 1);
    this.page = Math.min(this.page, this.pageCount);
    this.selectMessage(this.messages[0]?.id ?? '');
  }

  async markMessageRead({ id, unread }: MailMessage): Promise<void> {
    if (!unread) return;
    const done = await this.#mark(id, 'read', [SEEN], [], () => this.#showMark(id, 'unread'));
    if (done) ZERuv.mittBus.emit('mail-navigation-refresh');
  }

  async toggleStar({ id, keywords }: MailMessage): Promise<void> {
    if (this.starringMessageIds.has(id)) return;
    this.starringMessageIds.add(id);
    if (hasKeyword(keywords, FLAGGED)) await this.#mark(id, 'unstarred', [], [FLAGGED], this.reload);
    else await this.#mark(id, 'starred', [FLAGGED], [], this.reload);
    this.starringMessageIds.delete(id);
    this.notifyListener();
  }

  /** Shows the mark at once. Answers whether the gateway has taken it. */
  async #mark(id: string, mark: Mark, add: string[], remove: string[], undo: () => void): Promise<boolean> {
    const mailbox = this.#mailbox;
    if (!mailbox) return false;
    const fresh = this.#freshMarks.add(id, mark);
    this.#showMark(id, mark);
    try {
      await this.#gateway.updateKeywords(mailbox.id, id, add, remove);
      fresh.confirmedAt = this.#pageNumber;
      return true;
    } catch (error) {
      this.#freshMarks.drop(fresh);
      if (mailbox.id !== this.#mailbox?.id) return false;
      undo();
      this.#fail({ of: 'change', error });
      return false;
    }
  }

  #showMark(id: string, mark: Mark): void {
    this.messages = this.messages.map((message) => (message.id === id ? withMark(message, mark) : message));
    this.notifyListener();
  }

  #followContext(): void {
    const mailbox = getAgentMailboxContext()?.mailbox;
    if (mailbox?.id !== this.#mailbox?.id) {
      this.#enterMailbox(mailbox);
    } else {
      this.#mailbox = mailbox;
      this.notifyListener();
    }
  }

  #enterMailbox(mailbox: AgentMailbox | undefined): void {
    this.#leaveMailbox();
    this.#mailbox = mailbox;
    if (mailbox) {
      // A folder that is named needn't wait for the others.
      this.selectedMailbox = this.#requested.name ?? '';
      const onFallback = () => this.renew();
      const onChange = () => {
        onFallback();
        ZERuv.mittBus.emit('mail-changed');
        ZERuv.mittBus.emit('mail-navigation-refresh');
      };
      this.#poll = new StatePoll(mailbox.id, { onChange, onFallback }, this.#gateway.getState);
    }
    this.#load(false);
  }

  #leaveMailbox(): void {
    this.#poll?.stop();
    this.#poll = undefined;
    this.#pageRequest?.abort();
    this.#loads.drop();
    this.#freshMarks.clear();
    this.starringMessageIds.clear();
    this.#mailbox = undefined;
    this.mailboxes = [];
    this.#emptyPage('');
    this.search = '';
    this.unreadOnly = false;
    this.#failure = undefined;
  }

  #emptyPage(folder: string): void {
    this.selectedMailbox = folder;
    this.selectedMessageId = '';
    this.messages = [];
    this.total = 0;
    this.page = 1;
  }

  #load(silent: boolean): void {
    if (this.#mailbox) this.#loadFolders(this.#mailbox.id, silent);
    this.#loadPage(silent);
  }

  #loadFolders(owner: string, silent: boolean): void {
    void this.#loads.run('folders', {
      silent,
      request: () => this.#gateway.listMailboxes(owner),
      onAnswer: (mailboxes) => {
        this.mailboxes = mailboxes;
        if (this.#failure?.of === 'folders') this.#failure = undefined;
        const { role, name } = this.#requested;
        const folder =
          findMailbox(mailboxes, role, name) ?? this.folder ?? findMailbox(mailboxes, 'inbox') ?? mailboxes[0];
        if (folder?.name === this.selectedMailbox) this.#announceFolder();
        else this.#selectMailbox(folder?.name ?? '');
      },
      onFailure: (error) => this.#fail({ of: 'folders', error }),
    });
  }

  #selectMailbox(name: string): void {
    this.#emptyPage(name);
    this.#loadPage(false);
    this.#announceFolder();
  }

  #announceFolder(): void {
    if (this.folder) ZERuv.mittBus.emit('mail-folder-shown', this.folder.name);
    this.notifyListener();
  }

  /** For a change of the user's, who waits for its result. */
  #ask(change: Partial<Pick<WorkspaceVM, 'search' | 'unreadOnly' | 'selectedMessageId' | 'page'>>): void {
    Object.assign(this, change);
    this.#loadPage(false);
  }

  #loadPage(silent: boolean): void {
    this.#pageRequest?.abort();
    // Its end is no failure, also when no other page follows.
    this.#loads.drop('page');
    const request = new AbortController();
    this.#pageRequest = request;
    const pageNumber = ++this.#pageNumber;
    if (!silent) this.#failure = undefined;
    const owner = this.#mailbox?.id;
    if (owner && this.selectedMailbox) {
      void this.#loads.run('page', {
        silent,
        request: () => this.#requestPage(owner, request.signal),
        onAnswer: (page) => this.#showPage(page, pageNumber, silent),
        onFailure: (error) => this.#fail({ of: 'messages', error }),
      });
    }
    this.notifyListener();
  }

  async #requestPage(mailboxContextId: string, signal: AbortSignal): Promise<MailMessagePage> {
    const { selectedMailbox: mailbox, search, unreadOnly: unread, page } = this;
    if (search) await new Promise((resolve) => setTimeout(resolve, SEARCH_PAUSE_MS));
    signal.throwIfAborted();
    const offset = (page - 1) * PAGE_SIZE;
    return this.#gateway.listMessages({ mailboxContextId, mailbox, search, unread, limit: PAGE_SIZE, offset, signal });
  }

  #showPage({ messages = [], total = 0 }: MailMessagePage, pageNumber: number, silent: boolean): void {
    this.total = total;
    if (this.page > this.pageCount) {
      this.page = this.pageCount;
      this.#loadPage(silent);
      return;
    }
    const listed = this.#freshMarks.putOnto(messages, pageNumber);
    this.messages = listed.filter(({ id }) => id !== this.#removedMessageId);
    if (this.messages.length === listed.length) this.#removedMessageId = '';
    if (this.#failure?.of === 'messages') this.#failure = undefined;
    // A refresh in the background takes no mail away from its reader, even when the mail has left the page.
    const isStillSelected = silent || this.messages.some(({ id }) => id === this.selectedMessageId);
    if (!isStillSelected || !this.selectedMessageId) this.selectedMessageId = this.messages[0]?.id ?? '';
    this.notifyListener();
  }

  #fail(failure: Failure): void {
    this.#failure = failure;
    this.notifyListener();
  }
}
