import { insistWhileSignedIn } from '@/base/listeners/backgroundWork';
import { ZERuv } from '@/framework/app/ZERuv';
import { hasHung } from '@/framework/durable/hungDrawings';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { FLAGGED, hasKeyword } from '../format';
import { MailService } from '../gateway/mailService';
import type { AgentMailbox, MailMessage, MailMessagePage } from '../gateway/records';
import { FreshChanges, KEYWORD_CHANGES, type Mark } from '../marks';
import { RefreshRequests } from '../refreshRequests';

const PAGE_SIZE = 30;
const SEARCH_PAUSE_MS = 250;
const NO_MAIL = { messages: [], total: 0 };

const pagesFor = (total: number) => Math.max(1, Math.ceil(total / PAGE_SIZE));

/** The mails of one folder, page by page, and what the user selects and marks among them. */
export abstract class FolderVM extends ProviderListener {
  /** Whose folder it is. */
  mailbox?: AgentMailbox;
  /** The folder's name. */
  selectedMailbox = '';
  selectedMessageId = '';
  page = 1;
  search = '';
  unreadOnly = false;
  readonly starringMessageIds = new Set<string>();
  /** What is listed is no answer to what the user has asked for last. */
  isOutdated = false;

  protected readonly gateway: typeof MailService;
  /** A refused change counts as their failure too, though the list stays in view. */
  protected readonly loads = new RefreshRequests<'folders' | 'messages' | 'change'>(() => this.notifyListener());
  /** As the gateway has them. */
  #listed: Required<MailMessagePage> = NO_MAIL;
  #changes = new FreshChanges();

  constructor(gateway = MailService) {
    super();
    this.gateway = gateway;
  }

  abstract override renew(): void;

  get messages(): MailMessage[] {
    return this.#changes.putOnto(this.#listed.messages);
  }

  /** On all pages. */
  get total(): number {
    const { messages, total } = this.#listed;
    return Math.max(0, total - messages.length + this.messages.length);
  }

  get pageCount(): number {
    return pagesFor(this.total);
  }

  readonly setSearch = (search: string): void => this.#ask({ search, page: 1 });

  readonly setUnreadOnly = (unreadOnly: boolean): void => this.#ask({ unreadOnly, selectedMessageId: '', page: 1 });

  readonly setPage = (page: number): void => this.#ask({ page: Math.max(1, page) });

  readonly selectMessage = (id: string): void => {
    this.selectedMessageId = id;
    this.notifyListener();
  };

  /** The mail has been deleted or moved. The next takes its place at once, before the gateway's list has come. */
  removeMessage(id: string): void {
    const place = this.messages.findIndex((message) => message.id === id);
    this.#changes.remove(id);
    const next = this.messages[Math.max(0, place)] ?? this.messages.at(-1);
    this.selectMessage(this.selectedMessageId === id ? this.#opensByItself(next) : this.selectedMessageId);
    // It was the last one of the last page.
    if (this.page > this.pageCount) this.setPage(this.pageCount);
  }

  async markMessageRead({ id, unread }: MailMessage): Promise<void> {
    if (unread && (await this.#mark(id, 'read'))) ZERuv.mittBus.emit('mail-navigation-refresh');
  }

  async toggleStar({ id, keywords }: MailMessage): Promise<void> {
    if (this.starringMessageIds.has(id)) return;
    this.starringMessageIds.add(id);
    await this.#mark(id, hasKeyword(keywords, FLAGGED) ? 'unstarred' : 'starred');
    this.starringMessageIds.delete(id);
    this.notifyListener();
  }

  /** Answers whether the gateway has taken the mark, which shows at once. */
  async #mark(id: string, mark: Mark): Promise<boolean> {
    const { mailbox } = this;
    if (!mailbox) return false;
    if (this.loads.failure?.of === 'change') this.loads.failure = undefined;
    const save = () => this.gateway.updateKeywords(mailbox.id, id, ...KEYWORD_CHANGES[mark]);
    // Nobody has asked for the read mark, so it waits for the line.
    const saving = this.#changes.mark(id, mark, mark === 'read' ? insistWhileSignedIn(save) : save());
    this.notifyListener();
    try {
      await saving;
      return true;
    } catch (error) {
      if (mailbox.id !== this.mailbox?.id) return false;
      // The mail may be another one by now, or gone.
      this.renew();
      this.loads.failure = { of: 'change', error };
      this.notifyListener();
      return false;
    }
  }

  /** Leaves the folder, with all that belongs to it, for the one of that name. */
  protected showFolder(name: string): void {
    // What was typed before the first folder had come is meant for that.
    if (this.selectedMailbox) Object.assign(this, { search: '', unreadOnly: false });
    this.selectedMailbox = name;
    this.#listed = NO_MAIL;
    this.#changes = new FreshChanges();
    this.starringMessageIds.clear();
    this.#ask({ selectedMessageId: '', page: 1 });
  }

  /** For a change of the user's, who waits for its result. */
  #ask(change: Partial<Pick<FolderVM, 'search' | 'unreadOnly' | 'selectedMessageId' | 'page'>>): void {
    Object.assign(this, change, { isOutdated: true });
    this.loadPage(false);
  }

  protected loadPage(silent: boolean): void {
    const { mailbox, selectedMailbox } = this;
    if (mailbox && selectedMailbox) {
      const settleChanges = this.#changes.expectList();
      void this.loads.run('messages', {
        silent,
        request: (signal) => this.#requestPage(mailbox.id, signal),
        onAnswer: ({ messages = [], total = 0 }) => {
          const lastPage = pagesFor(total);
          if (this.page > lastPage) {
            this.page = lastPage;
            this.loadPage(silent);
          } else {
            settleChanges(messages);
            this.#showPage({ messages, total }, silent);
          }
        },
      });
    } else this.loads.drop('messages');
    this.notifyListener();
  }

  async #requestPage(mailboxContextId: string, signal: AbortSignal): Promise<MailMessagePage> {
    const { selectedMailbox: mailbox, search, unreadOnly: unread, page } = this;
    if (search) await new Promise((resolve) => setTimeout(resolve, SEARCH_PAUSE_MS));
    signal.throwIfAborted();
    const offset = (page - 1) * PAGE_SIZE;
    return this.gateway.listMessages({ mailboxContextId, mailbox, search, unread, limit: PAGE_SIZE, offset, signal });
  }

  #showPage(listed: Required<MailMessagePage>, silent: boolean): void {
    this.#listed = listed;
    this.isOutdated = false;
    // A refresh in the background takes no mail away from its reader, even when the mail has left the page.
    const isStillSelected = silent || this.messages.some(({ id }) => id === this.selectedMessageId);
    if (!isStillSelected || !this.selectedMessageId) this.selectedMessageId = this.#opensByItself(this.messages[0]);
  }

  /** The mail's id, or none where only the user may open it. */
  #opensByItself(message: MailMessage | undefined): string {
    return message && this.mailbox && !hasHung(this.mailbox.id, message.id) ? message.id : '';
  }
}
