/*
 * Holds the forwarding rules of one mailbox and carries out loads and changes on them. Loads run
 * through a LatestAnswer, changes through #attempt, which records a failure and settles what
 * becomes of a load under way. The list is replaced and never altered in place, and the listener
 * is told after each step that the page shows.
 */
import { beginDeed } from '@/framework/controls/deed';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { getErrorMessage } from '../gateway/failures';
import { MailService } from '../gateway/mailService';
import type { MailRule, MailRuleInput } from '../gateway/records';

/** The forwarding rules of one agent mailbox. */
export class RulesVM extends ProviderListener {
  rules: MailRule[] = [];
  loading = true;
  loadFailure?: { error: unknown };
  /** Of the last save, switch or deletion. */
  actionFailure?: { error: unknown };
  saving = false;
  deletingId = '';

  readonly #mailboxId: string;
  readonly #gateway: typeof MailService;
  readonly #latestLoad = new LatestAnswer();
  #isOpen = false;

  constructor(mailboxId: string, gateway = MailService) {
    super();
    this.#mailboxId = mailboxId;
    this.#gateway = gateway;
  }

  override didMount(): void {
    this.#isOpen = true;
    this.reload();
  }

  override didUnMount(): void {
    this.#isOpen = false;
    this.#latestLoad.drop();
  }

  readonly reload = (): void => {
    this.loading = true;
    this.loadFailure = undefined;
    this.notifyListener();
    this.renew();
  };

  /**
   * Loads without touching loading first, so the list stays in view; reload is the variant the
   * user waits for.
   */
  override renew(): void {
    void this.#latestLoad.run(
      () => this.#gateway.listMailRules(this.#mailboxId),
      (rules) => {
        this.rules = rules;
        this.loading = false;
        this.loadFailure = undefined;
        this.notifyListener();
      },
      (error) => {
        // A failure counts only if the user was waiting. After a quiet renewal the old list simply
        // stays.
        if (this.loading) this.loadFailure = { error };
        this.loading = false;
        this.notifyListener();
      },
    );
  }

  /** Stores a new rule, or the one with this id. Answers whether it has worked. */
  async save(input: MailRuleInput, ruleId?: string): Promise<boolean> {
    if (this.saving) return false;
    this.saving = true;
    const isSaved = await this.#attempt(async () => {
      const saved = ruleId
        ? await this.#gateway.updateMailRule(this.#mailboxId, ruleId, input)
        : await this.#gateway.createMailRule(this.#mailboxId, input);
      const others = this.rules.filter(({ id }) => id !== saved.id);
      // The highest priority comes first, equal ones go by id: b with 5, a with 5 and c with 9
      // become c, a, b.
      this.rules = [...others, saved].sort((a, b) => b.priority - a.priority || a.id.localeCompare(b.id));
    });
    this.saving = false;
    this.notifyListener();
    return isSaved;
  }

  /** The rule keeps its place in the list. */
  async setEnabled({ id }: MailRule, enabled: boolean): Promise<void> {
    await this.#attempt(async () => {
      const changed = await this.#gateway.updateMailRule(this.#mailboxId, id, { enabled });
      this.rules = this.rules.map((rule) => (rule.id === id ? changed : rule));
    });
  }

  async remove({ id }: MailRule): Promise<void> {
    // One deletion at a time, since deletingId has room for one rule.
    if (this.deletingId) return;
    this.deletingId = id;
    await this.#attempt(async () => {
      await this.#gateway.deleteMailRule(this.#mailboxId, id);
      this.rules = this.rules.filter((rule) => rule.id !== id);
    });
    this.deletingId = '';
    this.notifyListener();
  }

  /**
   * Never rejects because of the change: a failure becomes a value, so callers can reset saving or
   * deletingId afterwards without a finally.
   */
  async #attempt(change: () => Promise<void>): Promise<boolean> {
    this.actionFailure = undefined;
    this.notifyListener();
    const complain = beginDeed('mail.error.fallback', 'rules');
    const failure = await change().then(
      () => undefined,
      (error: unknown) => ({ error }),
    );
    if (failure) {
      this.actionFailure = failure;
      // Who has left the page would take it for done, though the rule still forwards mail.
      if (!this.#isOpen) complain(getErrorMessage(failure.error, ''));
    } else if (this.loading || this.loadFailure) {
      // Dropping the load here would leave loading set with no answer to come, or an old failure
      // in place of the list, so it starts afresh.
      this.reload();
    } else {
      // A list that is on its way may be from before.
      this.#latestLoad.drop();
    }
    this.notifyListener();
    return !failure;
  }
}
